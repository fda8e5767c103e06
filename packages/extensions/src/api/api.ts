import type { World } from "../content/world.ts"
import type { LoadedExtension } from "../loaded-extension.ts"

/** Who calls: a part of the extension in a web page, or the extension itself. */
export interface Caller {
  readonly extension: LoadedExtension
  /** The address of the calling document or worker. */
  readonly url?: string | undefined
  readonly content?: World
  /** Chromium says that the user's click or key led to the call. */
  readonly isByUser?: boolean
}

/** What is thrown reaches the extension with its text, as its own mistakes do. */
type ApiFunction = (caller: Caller, ...args: Array<never>) => unknown

export type ApiFunctions = Readonly<Record<string, ApiFunction>>
