import type { FrameWorld, NativePage, PageFrame } from "@ferrune/platform"
import type { LoadedExtension } from "../loaded-extension.ts"

export const worldOf = ({ nativeId }: LoadedExtension): string => `extension ${nativeId}`

/** Scripts of the user are kept apart from the extension's own. */
export const userWorldOf = ({ nativeId }: LoadedExtension, name: string): string => `user script ${nativeId} ${name}`

/** An extension's part in one document. */
export interface World {
  readonly extension: LoadedExtension
  readonly page: NativePage
  readonly frame: PageFrame
  readonly scripts: FrameWorld
  /** Stands for it among its global names, which no page can guess. */
  readonly mark: string
  /** The name of a world for scripts of the user. */
  readonly user: string | undefined
  /** The document is one of the extension's own, in a frame of a web page. */
  readonly isOwnPage: boolean
  /** The events that it listens to. */
  readonly listened: Set<string>
  /** When it last sent the extension something that the user led to, by its own word. */
  claimedAt: number
  /** Whether its document is still there. */
  readonly isHere: () => boolean
}

/** Who calls: a part of the extension in a web page, or the extension itself. */
export interface Asker {
  readonly extension: LoadedExtension
  /** The address of the calling document or worker. */
  readonly url?: string | undefined
  readonly content?: World
  /** Chromium says that the user's click or key led to the call. */
  readonly isByUser?: boolean
}

const FOR_USER_SCRIPTS = ["runtime.sendMessage", "runtime.connect", "ports.post", "ports.close"]
const FOR_CONTENT = [
  ...FOR_USER_SCRIPTS,
  "runtime.sendToOther",
  "runtime.connectToOther",
  "runtime.sendFromPage",
  "runtime.connectFromPage",
  "storage.run",
  "clipboard.readText",
  "clipboard.writeText",
  "i18n.detectLanguage",
  "events.listen",
  "console.log",
]

/** What a page could make its scripts say is not to be trusted with everything that the extension may do. */
export const mayCall = ({ user, isOwnPage }: World, name: string): boolean =>
  isOwnPage || (user === undefined ? FOR_CONTENT : FOR_USER_SCRIPTS).includes(name)
