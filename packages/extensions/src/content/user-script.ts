import type { ScriptSource } from "./page-script.ts"

/** A script as `userScripts` knows it. */
export interface UserScript {
  readonly id: string
  readonly matches?: ReadonlyArray<string>
  readonly excludeMatches?: ReadonlyArray<string>
  readonly includeGlobs?: ReadonlyArray<string>
  readonly excludeGlobs?: ReadonlyArray<string>
  readonly js?: ReadonlyArray<ScriptSource>
  readonly allFrames?: boolean
  readonly runAt?: string
  readonly world?: string
  readonly worldId?: string
}

/** How a world for scripts of the user is furnished. */
export interface UserWorld {
  readonly worldId?: string
  readonly csp?: string
  /** They can write to the extension. */
  readonly messaging?: boolean
}
