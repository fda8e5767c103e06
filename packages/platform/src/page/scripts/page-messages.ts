import type { CollectedKey, HeardProbe } from "../../keyboard/document/collected-keys.ts"
import { hearProbe } from "../../keyboard/keyboard-place.ts"
import { noteClick } from "../../keyboard/page-keyboard.ts"
import { decideKey, nextZoom, runInPopup, typeIntoPage } from "../../keyboard/page-keys.ts"
import { takeStray } from "../../keyboard/program-input.ts"
import { reservedKeysHeard } from "../../keyboard/reserved-keys.ts"
import type { HeldKey } from "../../keyboard/scripts/keys.ts"
import type { Shortcuts } from "../../keyboard/shortcuts.ts"
import { decideTyping, expectTyping, runBeforeTyping, typingFor } from "../../keyboard/type-ahead.ts"
import { unlessGone } from "../answers.ts"
import type { PageFrame, PageMessage } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"
import type { MenuTarget } from "./document/context-menu.ts"

interface Heard {
  readonly page: NativePage
  readonly frame: PageFrame
  readonly shortcuts: Shortcuts
}

/** The interface shows a page's icons, and could load what no page may: files and served addresses have reserved hosts. */
const isOfTheWeb = (url: string): boolean =>
  url.startsWith("data:") || (/^https?:/.test(url) && URL.parse(url)?.hostname.endsWith(".invalid") === false)

const runShortcut = (page: NativePage, key: HeldKey, shortcuts: Shortcuts): boolean =>
  (page.isPopup && runInPopup(page, key)) || runBeforeTyping(shortcuts, key, page.view.host)

/** A key went down while the page had the keyboard. */
export const takeKey = (page: NativePage, key: HeldKey, shortcuts: Shortcuts, heldIn?: PageFrame): void => {
  if (page.frame) expectTyping(page.frame.host, key)
  decideKey(page, key, heldIn, () => runShortcut(page, key, shortcuts))
}

const tellTypingFor = async (turn: number, { page, frame }: Heard): Promise<void> => {
  await reservedKeysHeard()
  const shown = page.frame
  if (shown === undefined) return
  shown.tree.send(frame, "typingFor", [turn, await typingFor(shown.host)])
}

/** The keyboard left a frame, though maybe only for another one of the page. */
const typeIntoField = async (keys: ReadonlyArray<HeldKey>, { page }: Heard): Promise<void> => {
  if (page.frame === undefined) return
  const { host, session } = page.frame
  await typingFor(host)
  const isTaken = await unlessGone(host.call("typing.release", keys))
  // What a page that hung tells much later was never meant for it.
  if (!isTaken && page.view.isFocused) void typeIntoPage(session, keys)
}

/** What our own scripts in a page tell, and what follows from it. */
const CHANNELS: Record<string, (payload: never, heard: Heard) => void> = {
  title: (title: string, { page }) => {
    // What stands in for the page of an extension has no title to tell.
    if (!page.url.startsWith("chrome-extension:")) page.navigation.setTitle(title)
  },
  pageState: (state: string, { page }) => page.navigation.history.describe({ state }),
  icons: (icons: ReadonlyArray<string>, { page }) =>
    page.tell({ _tag: "FaviconsChanged", favicons: icons.filter(isOfTheWeb) }),
  painted: (_, { page }) => page.view.setVeiled(false),
  ready: (_, { frame }) => frame.ready.resolve(),
  focused: (isFocused: boolean, { page, frame }) => page.setFocus(frame, isFocused),
  acted: (_, { page }) => {
    page.actedAt = performance.now()
    page.dialogs.rest()
    page.leaving.rest()
    page.openings.rest()
  },
  mouseDown: (_, { page }) => {
    noteClick(page)
    page.tell({ _tag: "MouseDown" })
  },
  step: (delta: -1 | 1, { page }) => page.step(delta),
  fullScreen: (isFull: boolean, { page, frame }) => {
    page.tell({ _tag: isFull ? "EnteredFullScreen" : "LeftFullScreen" })
    // One that nobody sees is refused, though its document fills its own place for a moment.
    if (!page.view.isBuried) page.hint(isFull ? frame : undefined, "fills the screen. Press Esc to leave it.")
  },
  captured: (isCaptured: boolean, { page, frame }) => page.capturePointer(isCaptured ? frame : undefined),
  menu: (target: MenuTarget, { page, frame }) => page.menus.describe(frame, target),
  key: (key: HeldKey, { page, frame, shortcuts }) => takeKey(page, key, shortcuts, frame),
  keyUsed: (key: HeldKey, { page }) =>
    page.offers.close(key) && page.frame && decideTyping(page.frame.host, key, "Page"),
  keyUnused: (key: HeldKey, { page, shortcuts }) => page.offers.close(key) && runShortcut(page, key, shortcuts),
  probe: (probe: HeardProbe, place) => hearProbe(probe, place),
  strayKey: (key: CollectedKey, { page }) => takeStray(page, key),
  typingFor: tellTypingFor,
  typedForField: typeIntoField,
  typedForPage: (keys: ReadonlyArray<HeldKey>, { page }) => page.frame && typeIntoPage(page.frame.session, keys),
  inUse: (isInUse: boolean, { page, frame }) => page.activity.setInUse(frame, isInUse),
  playing: (count: number, { page, frame }) => page.activity.setPlaying(frame, count > 0),
  control: (_, { shortcuts }) => shortcuts.onControl?.(),
  narrowed: (factor: number, { page }) => void page.magnifier.change(factor),
  wheelZoom: (isCloser: boolean, { page }) => page.setZoom(nextZoom(page.zoom, isCloser)),
}

/** False for messages that someone else listens for. The text is the page's: only its own affairs may depend on it. */
export const hearPage = (page: NativePage, { channel, payload, frame }: PageMessage, shortcuts: Shortcuts): boolean => {
  const hear = Object.hasOwn(CHANNELS, channel) ? CHANNELS[channel] : undefined
  hear?.(payload as never, { page, frame, shortcuts })
  return hear !== undefined
}
