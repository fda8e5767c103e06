import { keyboardOf } from "../../keyboard/keyboard.ts"
import { hearProbe } from "../../keyboard/keyboard-place.ts"
import { decideKey, runInPopup } from "../../keyboard/page-keys.ts"
import type { Shortcuts } from "../../keyboard/shortcuts.ts"
import type { TypedKey } from "../../shared/keyboard/kept-keys.ts"
import type { HeldKey } from "../../shared/keyboard/pressed-key.ts"
import { opensField } from "../../shared/keyboard/taken-keys.ts"
import type { FromPage, TypingQuestion } from "../../shared/page-channels.ts"
import { unlessGone } from "../../unless-gone.ts"
import { guardPreview } from "../../window/foreign-documents.ts"
import type { PageFrame, PageMessage } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"

interface Heard {
  readonly page: NativePage
  readonly frame: PageFrame
  readonly shortcuts: Shortcuts
}

/** The interface shows a page's icons, and could load what no page may: files and served addresses have reserved hosts. */
const isOfTheWeb = (url: string): boolean =>
  url.startsWith("data:") || (/^https?:/.test(url) && URL.parse(url)?.hostname.endsWith(".invalid") === false)

const stopsLoading = (page: NativePage, { key, control, shift, alt, meta }: HeldKey): boolean =>
  key === "Escape" && !(control || shift || alt || meta) && page.isLoading

const stopLoading = (page: NativePage): boolean => {
  page.navigation.stop()
  return true
}

const runShortcut = (page: NativePage, key: HeldKey, shortcuts: Shortcuts): boolean =>
  (stopsLoading(page, key) && stopLoading(page)) ||
  (page.isPopup && runInPopup(page, key)) ||
  (page.view.host ? keyboardOf(page.view.host).run(shortcuts, key, true) : shortcuts.run(key))

/** A key went down while the page had the keyboard. */
export const takeKey = (page: NativePage, key: HeldKey, shortcuts: Shortcuts): void => {
  const keyboard = page.frame && keyboardOf(page.frame.host)
  if (opensField(key)) keyboard?.expect(key.time)
  else keyboard?.endWord(key.time)
  decideKey(
    page,
    key,
    () => runShortcut(page, key, shortcuts),
    () => opensField(key) && keyboard?.leaveToPage(),
  )
}

/** A page on its way to another document can't be told that what is typed there is its own. */
const takeTyped = (key: TypedKey, { page, shortcuts }: Heard): void => {
  const keyboard = page.frame && keyboardOf(page.frame.host)
  const isForPage = !key.isUp && !key.isStray && !keyboard?.leaving
  if (isForPage && stopsLoading(page, key)) takeKey(page, key, shortcuts)
  else keyboard?.take(key, page)
}

/** A document of the page has the keyboard, and keeps what is typed there. */
const decideTyping = ({ number, shortcutAt }: TypingQuestion, { page, frame }: Heard): void => {
  const keyboard = page.frame && keyboardOf(page.frame.host)
  if (shortcutAt !== undefined) keyboard?.suspect(shortcutAt)
  keyboard?.giveToPage(page, frame, number)
}

/** What our own scripts in a page tell, and what follows from it. */
const CHANNELS: { readonly [Channel in keyof FromPage]?: (payload: FromPage[Channel], heard: Heard) => void } = {
  title: (title, { page }) => {
    // What stands in for the page of an extension has no title to tell.
    if (!page.url.startsWith("chrome-extension:")) page.navigation.setTitle(title)
  },
  pageState: (state, { page }) => page.navigation.history.describe({ state }),
  icons: (icons, { page, frame }) => {
    const namedBy = page.pages.toShown(frame.url)
    // A frame's blank document names one only so that no server is asked.
    if (namedBy !== "") page.tell({ _tag: "FaviconsChanged", favicons: icons.filter(isOfTheWeb), namedBy })
  },
  painted: (_, { page }) => page.view.setVeiled(false),
  ready: (_, { frame }) => frame.document.endParsing(),
  focused: (isFocused, { page, frame }) => page.setFocus(frame, isFocused),
  acted: (_, { page }) => {
    page.actedAt = performance.now()
    page.dialogs.rest()
    page.turnedAway.rest()
    page.leaving.rest()
    page.openings.rest()
  },
  pressed: ({ at, by }, { page, frame }) => {
    if (!page.lastAct.isUsers(at) || by !== "Pointer") return
    page.activity.touch(frame)
    page.frame?.host.tell("views.notePress", { frame: page.frame.name, at })
  },
  tabbedOut: (at, { page }) => page.frame?.host.tell("keyboard.tabbed", { at }),
  mouseDown: (_, { page }) => page.clicked(),
  unsavedText: (isThere, { page, frame }) => page.activity.setUnsavedText(frame, isThere),
  touched: (_, { page, frame }) => page.activity.touch(frame, true),
  step: (delta, { page }) => page.step(delta),
  fullScreen: (isFull, { page, frame }) => {
    // Chromium tells the user how to leave it, but in the name of the browser.
    page.hint(isFull ? frame : undefined, "fills the screen.")
    page.tell({ _tag: isFull ? "EnteredFullScreen" : "LeftFullScreen" })
  },
  captured: (isCaptured, { page, frame }) => page.capturePointer(isCaptured ? frame : undefined),
  menu: ({ at, target }, { page, frame }) => page.menus.describe(frame, target, page.lastAct.isProgramsMenu(at)),
  key: (key, { page, shortcuts }) => takeKey(page, key, shortcuts),
  keyHeard: (number, { page, frame }) => page.offers.heard(number, frame),
  keyUsed: (number, { page }) => page.offers.answer(number, true),
  keyUnused: (number, { page }) => page.offers.answer(number, false),
  printing: (_, { page }) => {
    page.turnedAway.add()
    void unlessGone(guardPreview(page.pages.devtools))
  },
  probe: (probe, place) => hearProbe(probe, place),
  typed: takeTyped,
  toldAll: (_, { page }) => page.frame && keyboardOf(page.frame.host).toldAll(),
  typingFor: decideTyping,
  edited: (_, { page, frame }) => page.activity.setEdited(frame),
  playing: (count, { page, frame }) => page.activity.setPlaying(frame, count > 0),
  control: (_, { shortcuts }) => shortcuts.onControl?.(),
  narrowed: (factor, { page }) => void page.magnifier.change(factor),
  wheelZoom: (isCloser, { page }) => page.emit("wheelZoom", isCloser ? "In" : "Out"),
}

/** False for messages that other modules listen for. The text is the page's: only its own affairs may depend on it. */
export const hearPage = (page: NativePage, { channel, payload, frame }: PageMessage, shortcuts: Shortcuts): boolean => {
  const hear = Object.hasOwn(CHANNELS, channel) ? CHANNELS[channel] : undefined
  hear?.(payload as never, { page, frame, shortcuts })
  return hear !== undefined
}
