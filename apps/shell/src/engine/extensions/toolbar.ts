/*
 * Answers interface documents that ask for the toolbar state of extensions, and serves the
 * pictures that go with it. A request is decoded, its partition looked up, and the reply built
 * from what each action shows on the active tab. Observers hear only that something changed and
 * have to ask again. Icons take a path of their own: a picture is found for the tab, turned into
 * PNG unless it is SVG, and replaced by a drawn letter where there is none.
 */
import { readFile } from "node:fs/promises"
import { type Extensions, iconOfSet, innerFile, type LoadedExtension, manifestIcon } from "@ferrune/extensions"
import type { InterfaceView } from "@ferrune/platform"
import { answerWith } from "@ferrune/platform/answer"
import { drawInTurn } from "@ferrune/platform/draw-in-turn"
import { Effect, Option, Schema } from "effect"

export const ICONS_SCHEME = "crx"

/** On which interface documents ask for the toolbar buttons of extensions, and are told that something changed. */
const CHANNEL = "crx-msg-remote"
const NEWS = "browserAction.update"

const decodeRequest = Schema.decodeUnknownOption(Schema.Struct({ partition: Schema.String, method: Schema.String }))

/** Interface documents hear of the buttons of one partition, or of none. */
export const offerButtons = (all: Extensions, document: InterfaceView): void => {
  // Holds one unsubscribe function per partition, so that adding an observer twice replaces the
  // subscription instead of doubling the news.
  const observed = new Map<string, () => void>()
  const stop = (partition: string) => {
    observed.get(partition)?.()
    observed.delete(partition)
  }
  document.handle(CHANNEL, async (payload) => {
    const request = Option.getOrUndefined(decodeRequest(payload))
    const partition = request && all.in(request.partition)
    if (request === undefined || partition === undefined) return { actions: [] }
    if (request.method === "browserAction.addObserver") {
      stop(request.partition)
      observed.set(
        request.partition,
        partition.on("action", () => document.send(NEWS)),
      )
    }
    if (request.method === "browserAction.removeObserver") stop(request.partition)
    // Adding and removing an observer get here too and are answered with undefined.
    if (request.method !== "browserAction.getState") return undefined
    const activeTabId = partition.tabs.active?.page.id
    const actions = partition.all.map(({ id, action }) => {
      const { title = "", badge = "", badgeColor = "" } = action.shown(activeTabId)
      // An empty badge text makes `color` empty as well, even if the action has a badge colour.
      return { id, title, text: badge, color: badge && badgeColor, iconModified: action.iconChanges, tabs: {} }
    })
    return { activeTabId, actions }
  })
  // Subscriptions left over would otherwise go on sending to a destroyed document.
  document.on("destroyed", () => [...observed.keys()].forEach(stop))
}

const pictureOf = async (
  extension: LoadedExtension,
  tab: number | undefined,
  size: number,
): Promise<Buffer | undefined> => {
  const { icon } = extension.action.shown(tab)
  if (icon && "picture" in icon) return Buffer.from(icon.picture, "base64")
  // The action's own set comes first; the manifest is asked when there is no set or nothing in it
  // fits.
  const path = (icon && iconOfSet(icon.path, size)) ?? manifestIcon(extension.manifest, size)
  const file = path === null || path === undefined ? undefined : await innerFile(extension.folder, path)
  return file === undefined ? undefined : readFile(file)
}

/**
 * Latin-1 turns each byte into one character, so the three bytes of a UTF-8 byte order mark can be
 * matched one by one. The first 256 bytes are enough to find the opening `<`.
 */
const isSvg = (picture: Buffer): boolean => /^(\xef\xbb\xbf)?\s*</.test(picture.toString("latin1", 0, 256))

/** A small file can hold a picture that takes a gigabyte to read. */
const MOST_PIXELS = 4096 ** 2

const toPng = async (picture: Buffer, size: number): Promise<Buffer> => {
  const { default: sharp } = await import("sharp")
  // Twice sharp's default density of 72, so vector pictures are drawn with twice the pixels before
  // they are resized.
  const read = sharp(picture, { density: 144, limitInputPixels: MOST_PIXELS })
  return drawInTurn(() => read.resize({ width: size, withoutEnlargement: true }).png().toBuffer())
}

/** Extensions needn't have an icon. */
const letterIcon = (name: string): string => {
  // "(my) tabs" gives "M"; a name without a letter or digit gives a blank tile. As the match is a
  // single letter or digit, the markup below needs no escaping.
  const [letter = ""] = name.toUpperCase().match(/[\p{L}\d]/u) ?? []
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32"><rect width="32" height="32" rx="8" fill="#5f6368"/>
    <text x="16" y="23" text-anchor="middle" font-family="sans-serif" font-size="20" fill="#fff">${letter}</text></svg>`
}

/** What stands beside an extension's entries in menus, which could pass for the browser's own without it. */
export const signOf = async (extension: LoadedExtension, size: number): Promise<Buffer> => {
  const picture = await pictureOf(extension, undefined, size).catch(() => undefined)
  // A picture that can't be found and one that can't be converted both end as undefined, which
  // leads to the letter.
  const sign = picture && (await toPng(picture, size).catch(() => undefined))
  return sign ?? toPng(Buffer.from(letterIcon(extension.name)), size)
}

/** A drawing is left to whoever shows it: any number of them could come, and each keep a thread for seconds. */
const iconOf = async (extension: LoadedExtension, size: number, tab: number): Promise<Buffer | undefined> => {
  const picture = await pictureOf(extension, tab, size)
  return picture && (isSvg(picture) ? picture : toPng(picture, size))
}

/** `crx://extension-icon/ID/SIZE/SCALE?partition=…&tabId=…` */
export const serveIcons = (all: Extensions) =>
  Effect.fnUntraced(function* ({ url }: { readonly url: string }) {
    const { pathname, searchParams } = new URL(url)
    // The leading slash makes an empty first part, which is skipped. The size is doubled below: 16
    // asks for 32 pixels, and so does a size that is missing or no number.
    const [, id = "", size] = pathname.split("/")
    const extension = all.in(searchParams.get("partition") ?? "")?.get(id)
    const picture =
      extension &&
      (yield* Effect.promise(() =>
        iconOf(extension, 2 * (Number(size) || 16), Number(searchParams.get("tabId"))).catch((cause: unknown) => {
          console.warn(`The icon of ${extension.name} can't be shown`, cause)
          return undefined
        }),
      ))
    // Only an unknown partition or extension is a 404; a known extension whose picture is missing
    // or fails gets its letter.
    if (extension === undefined) return answerWith(null, { status: 404 })
    const shown = picture ?? Buffer.from(letterIcon(extension.name))
    return answerWith(shown, {
      headers: { "content-type": isSvg(shown) ? "image/svg+xml" : "image/png", "cache-control": "no-store" },
    })
  })
