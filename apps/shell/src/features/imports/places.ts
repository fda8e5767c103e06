import { join, posix, win32 } from "node:path"

/** Where programs keep their data on this computer. */
export interface Places {
  readonly platform: NodeJS.Platform
  readonly home: string
  readonly localAppData: string
  readonly configHome: string
}

export const placesFrom = (
  platform: NodeJS.Platform,
  home: string,
  environment: Readonly<Partial<Record<string, string>>>,
): Places => ({
  platform,
  home,
  localAppData: environment.LOCALAPPDATA || join(home, "AppData", "Local"),
  configHome: environment.XDG_CONFIG_HOME || join(home, ".config"),
})

/** Joins paths as the places' own system does. */
export const joinIn = ({ platform }: Places, ...parts: ReadonlyArray<string>): string =>
  (platform === "win32" ? win32 : posix).join(...parts)
