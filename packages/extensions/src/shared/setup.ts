import type { Manifest } from "./manifest.ts"
/** What our scripts know from the start, so that it can be asked for without waiting. */
export interface Setup {
  readonly manifest: Manifest
  /** The id that the store and other services know. */
  readonly storeId: string
  /** The extension of our own that the others reach the main process through. */
  readonly helper: string
  /** What it stores is gone with its profile. */
  readonly isPrivate: boolean
}
