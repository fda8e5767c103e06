import type { RequestRules, RequestWatch } from "@ferrune/platform"
import type { CommandKeys } from "./command-keys.ts"
import type { Hub } from "./hub.ts"
import type { LoadedExtension } from "./loaded-extension.ts"

/** What Chromium does for the copies of extensions, the same in every partition. */
export interface NativeLoading {
  readonly hub: Hub
  /** There is a window to look at. Until then the processors are needed for that. */
  readonly whenShown: Promise<void>
  /** The origin of our windows. */
  readonly shownBy: string
  readonly scriptFor: (extension: Pick<LoadedExtension, "id" | "translatedManifest">, isPrivate: boolean) => string
  readonly load: (folder: string) => Promise<string>
  readonly unload: (nativeId: string) => Promise<unknown>
  /** Its worker runs. */
  readonly isAwake: (nativeId: string) => Promise<boolean>
  /** So does its worker, or an offscreen document. */
  readonly runs: (nativeId: string) => Promise<boolean>
  /** Those that extensions got past our script. */
  readonly clearCookies: () => Promise<void>
  readonly filesOf: (extension: LoadedExtension) => string
  readonly keys: CommandKeys
  /** The user may have another page before them. */
  readonly look: () => void
  readonly rules: RequestRules
  readonly requests: RequestWatch
}
