import { unlessGone } from "@ferrune/platform"
import { isConnectable } from "../content/connectable-pages.ts"
import { hasFocus, isActivated, takeKeyboardBack } from "../content/page-worlds.ts"
import type { World } from "../content/world.ts"
import type { Sent } from "../shared/sent.ts"
import { tellTab } from "./told-tabs.ts"
import type { WholePartition } from "./whole-partition.ts"

export type Part = ReturnType<typeof makePart>

const makePart = ({ tabs, worlds }: Pick<WholePartition, "tabs" | "worlds">, world: World) => {
  const { extension, page, frame, document, isOwnPage } = world
  const host = () => {
    if (page.frame === undefined) throw new Error("Document is not focused.")
    return page.frame.host
  }
  const hasKeyboard = async () => page.isInSight && (await unlessGone(hasFocus(frame))) === true
  return {
    /** The document is one of the extension's own, in a frame of a web page. */
    isOwnPage,
    /** It runs scripts of the user, which are kept apart from the extension's own. */
    isForUser: world.user !== undefined,
    isHere: () => world.isHere() && !page.isDestroyed,
    /** The extension lets the document's own scripts speak to it. */
    isConnectable: () => isConnectable(extension, document.url),
    /** What those are told who hear from it. */
    sender: (): object => {
      const shown = isOwnPage ? worlds.addresses.forExtension(extension, document.url) : document.url
      return {
        id: extension.nativeId,
        url: shown,
        origin: isOwnPage ? extension.origin : world.origin,
        frameId: worlds.frameIdOf(page, frame),
        documentId: document.id,
        documentLifecycle: "active",
        // As in Chromium, whatever the extension may know of other tabs.
        tab: tellTab(tabs, tabs.ofPage(page), extension, true),
      }
    },
    /** Nothing when no script listens there. */
    send: (message: Sent) => worlds.send(world, message),
    /** Whether the user really led to what it sends, Chromium is asked once that matters. */
    noteClaim: () => {
      world.claimedAt = performance.now()
    },
    listen: (events: ReadonlyArray<string>) => events.forEach((event) => world.listened.add(event)),
    hears: (event: string) => world.listened.has(event),
    /** What they type and copy just now is this very document's. */
    hasKeyboard,
    /** The same, after a click or a key anywhere in the page: an extension takes the keyboard for what was typed around it. */
    isCalledUpon: async () => {
      const top = page.frame?.tree.main
      return top !== undefined && (await unlessGone(isActivated(top))) === true && (await hasKeyboard())
    },
    /** It came there without a click or a key. */
    hasTakenKeyboard: async () => (await unlessGone(isActivated(frame))) === false && (await hasKeyboard()),
    giveKeyboardBack: async () => {
      const around = page.frame?.tree.get(frame.parentId ?? "")
      if (around) await unlessGone(takeKeyboardBack(around))
    },
    readClipboard: async () => host().call("clipboard.readText"),
    writeClipboard: async (text: string) => void (await host().call("clipboard.writeText", { text })),
  }
}

const parts = new WeakMap<World, Part>()

/** An extension's part in a document: one to speak with, and always the same one for the same world. */
export const partOf = (partition: Pick<WholePartition, "tabs" | "worlds">, world: World): Part => {
  const part = parts.get(world) ?? makePart(partition, world)
  parts.set(world, part)
  return part
}
