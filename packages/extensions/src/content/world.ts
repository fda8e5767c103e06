import type { NativePage, PageFrame } from "@ferrune/platform"
import type { LoadedExtension } from "../loaded-extension.ts"

export const worldOf = ({ nativeId }: LoadedExtension): string => `extension ${nativeId}`

/** An extension's part in one document. */
export interface World {
  readonly extension: LoadedExtension
  readonly page: NativePage
  readonly frame: PageFrame
  readonly contextId: number
  /** The events that it listens to. */
  readonly listened: Set<string>
  /** Whether its document is still there. */
  readonly isHere: () => boolean
}
