import type { FrameWorld, NativePage, PageFrame } from "@ferrune/platform"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import type { Place } from "../shared/place.ts"

/** Each version has its own, and finds nothing in open pages that the one before it left there. */
export const worldOf = ({ alias }: LoadedExtension): string => `extension ${alias}`

/** Scripts of the user are kept apart from the extension's own. */
export const userWorldOf = ({ alias }: LoadedExtension, name: string): string => `user script ${alias} ${name}`

/** Worlds that the extension didn't configure are as the one without a name. */
export const hasMessaging = ({ kept }: LoadedExtension, user: string): boolean => {
  const { userWorlds } = kept.values
  const find = (name: string) => userWorlds.find(({ worldId = "" }) => worldId === name)
  return (find(user) ?? find(""))?.messaging ?? false
}

/** An extension's part in one document. */
export interface World {
  readonly extension: LoadedExtension
  readonly page: NativePage
  readonly frame: PageFrame
  readonly document: PageFrame["document"]
  readonly scripts: FrameWorld
  /** The document's, by the word of Chromium: its address doesn't tell that of a sandboxed or blank one. */
  readonly origin: string
  /** The name of a world for scripts of the user. */
  readonly user: string | undefined
  /** Its scripts were given no way to write to the extension, but could find ours. */
  readonly isMute: boolean
  /** The document is one of the extension's own, in a frame of a web page. */
  readonly isOwnPage: boolean
  /** The events that it listens to. */
  readonly listened: Set<string>
  /** When it last sent the extension something that the user led to, by its own word. */
  claimedAt: number
  /** A later version of the extension has come into the document. */
  isReplaced: boolean
  /** What only this world was told. */
  readonly secret: string
  lastCall: number
  /** The calls that it made as its document went. They may come by both roads. */
  readonly lastWords: Set<number>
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
  /** Chromium's names for the calling document. */
  readonly frameId?: number | undefined
  readonly documentId?: string | undefined
  /** By the document's own word. */
  readonly place?: Place | undefined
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
export const mayCall = ({ user, isMute, isOwnPage }: World, name: string): boolean =>
  isOwnPage || (!isMute && (user === undefined ? FOR_CONTENT : FOR_USER_SCRIPTS).includes(name))

/** The page itself still speaks to the extension through the world that it began with. */
const OF_PAGE = /FromPage$|^ports\./

export const refusalOf = (world: World, name: string): string | undefined => {
  if (!mayCall(world, name)) return `${name} can't be used in a web page`
  return world.isReplaced && !OF_PAGE.test(name) ? "Extension context invalidated." : undefined
}
