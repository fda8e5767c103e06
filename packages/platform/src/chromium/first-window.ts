import { readFileSync } from "node:fs"
import { join } from "node:path"
import type { DevToolsSession } from "../devtools.ts"
import { keepFile } from "./keep-file.ts"

/** A window on the screen, with the edge around it. */
export interface WindowPlace {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

/** A window that was made together with Chromium: for a moment it is empty, and then whoever opens a window gets it. */
export interface FirstWindow {
  readonly targetId: Promise<string>
  readonly place: WindowPlace
}

const FILE = "first-window.json"

const isPlace = (value: unknown): value is WindowPlace => {
  const { left, top, width, height } = (value ?? {}) as Record<string, unknown>
  return [left, top, width, height].every(Number.isInteger)
}

/** Where the first window of the last run was; none before any ran. */
export const readPlace = (profileFolder: string): WindowPlace | undefined => {
  try {
    const kept: unknown = JSON.parse(readFileSync(join(profileFolder, FILE), "utf8"))
    return isPlace(kept) ? kept : undefined
  } catch {
    return undefined
  }
}

export const writePlace = (profileFolder: string, place: WindowPlace): void =>
  keepFile(join(profileFolder, FILE), JSON.stringify(place))

let lastWindow = 0

/** Makes a window with a document of ours that isn't open yet. */
export const createWindowTarget = async (
  browser: DevToolsSession,
  origin: string,
  place: WindowPlace,
): Promise<string> => {
  const url = `${origin}/host/index.html?window=${++lastWindow}`
  // Chromium tells of the window before it is on the screen, and answers only when it is.
  const created = Promise.withResolvers<string>()
  const stop = browser.on("Target.targetCreated", ({ targetInfo }) => {
    if (targetInfo.url === url) created.resolve(targetInfo.targetId)
  })
  const answer = browser.send("Target.createTarget", { url, newWindow: true, ...place })
  answer.then(({ targetId }) => created.resolve(targetId), created.reject)
  return created.promise.finally(stop)
}
