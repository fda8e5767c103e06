import type { GuestMenu } from "../../shared/keyboard/guest-news.ts"
import { FRAMING } from "../../shared/manifest.ts"
import type { Sight } from "../../shared/sight.ts"
import { focusView, hasModal, viewGivenKeyboard } from "../boxes/modal.ts"
import { isBuried } from "../covering.ts"
import { pageTurnedTo } from "../keyboard/guests.ts"
import { turnedTo } from "../keyboard/turned.ts"
import { pointIn } from "../pointer.ts"
import { emit, register } from "../registry.ts"
import { endIfFlooding } from "./message-brake.ts"
import { frameOf } from "./shown-frames.ts"

interface Box {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

interface Shown {
  readonly url: string
  readonly features: ReadonlyArray<string>
}

interface OpenPopup extends Shown {
  readonly id: number
  readonly anchor: Box
  readonly grows: "Left" | "Right"
}

const GAP = 6
const MARGIN = 8
const MOST = { width: 800, height: 600 }
const LEAST = 25
const CHECK_MS = 100

/** Like our own files, none of these pages can close the window, lead it elsewhere or open another. */
const SANDBOX = `${FRAMING.sandbox} allow-pointer-lock allow-presentation allow-storage-access-by-user-activation`

const look = new CSSStyleSheet()
look.replaceSync(`
  .extension-page { position: fixed; border: 0; background: #fff; color-scheme: normal; }
  .extension-popup {
    position: fixed; z-index: 2147483000; border: 0; border-radius: 10px; background: #fff; color-scheme: normal;
    width: ${MOST.width}px; height: ${MOST.height}px; visibility: hidden;
    box-shadow: 0 0 0 1px #0002, 0 12px 40px #0005;
  }
`)
document.adoptedStyleSheets.push(look)

const makeFrame = (name: string, { url, features }: Shown, className: string): HTMLIFrameElement => {
  const frame = Object.assign(document.createElement("iframe"), { name, className, sandbox: SANDBOX, src: url })
  frame.allow = [...features, "clipboard-write", "autoplay", "focus-without-user-activation 'none'"].join("; ")
  return frame
}

/** The property of a frame's element that says how far its page is zoomed. */
export const ZOOM = "--zoom"

const covers = new Map<string, { readonly page: HTMLIFrameElement; readonly stop: () => void }>()

/** What lies above a page's own frame has its keyboard too. */
export const coverOf = (frame: string): HTMLElement | undefined => covers.get(frame)?.page

const uncover = (frame: string): void => {
  covers.get(frame)?.stop()
  covers.delete(frame)
}

interface Cover extends Shown {
  readonly frame: string
  readonly view: number
  /** The length of the page's history, which its document can't see. */
  readonly entries: number
}

const tellSight = (page: HTMLIFrameElement): void => {
  const sight: Sight = { ferruneIsHidden: page.style.visibility === "hidden" }
  page.contentWindow?.postMessage(sight, new URL(page.src).origin)
}

const cover = ({ frame, view, entries, ...shown }: Cover): void => {
  uncover(frame)
  const below = frameOf(frame)
  const page = makeFrame(`ferrune-page-${view}-${entries}`, shown, "extension-page")
  const follow = () => {
    const { left, top, width, height, visibility, zIndex, borderRadius } = below.style
    const zoom = below.style.getPropertyValue(ZOOM) || "1"
    // They grow with it.
    const lengths = Object.entries({ left, top, width, height, borderRadius })
    const own = Object.fromEntries(lengths.map(([name, length]) => [name, length && `calc(${length} / ${zoom})`]))
    const wasHidden = page.style.visibility === "hidden"
    Object.assign(page.style, { ...own, visibility, zIndex, zoom })
    if (wasHidden !== (visibility === "hidden")) tellSight(page)
  }
  const changes = new MutationObserver(follow)
  changes.observe(below, { attributeFilter: ["style"] })
  follow()
  below.after(page)
  const stop = () => {
    // The user may type elsewhere by now, whatever had the keyboard last.
    const hadKeyboard = pageTurnedTo() === page
    changes.disconnect()
    page.remove()
    // The site that comes in its place would get no key, wherever the user clicks in it.
    if (hadKeyboard && below.isConnected) focusView(below)
  }
  below.addEventListener("removed", () => uncover(frame), { once: true })
  covers.set(frame, { page, stop })
  endIfFlooding(page, () => {
    if (coverOf(frame) !== page) return
    uncover(frame)
    emit("pages.close", { frame })
  })
  // The user may have turned elsewhere meanwhile.
  const isAwaited = () => turnedTo() === below || turnedTo() === page
  page.addEventListener("load", () => isAwaited() && focusView(page), { once: true })
  page.addEventListener("load", () => tellSight(page))
}

interface ShownPopup extends OpenPopup {
  readonly page: HTMLIFrameElement
  /** What the user was in: the press on the button may have led the keyboard away from there. */
  readonly before: HTMLElement | undefined
  readonly watch: ReturnType<typeof setInterval>
  isHeld: boolean
  hadKeyboard: boolean
  isLoaded: boolean
  isSized: boolean
}

let popup: ShownPopup | undefined

const shownPages = (): ReadonlyArray<HTMLElement> =>
  [...document.querySelectorAll<HTMLElement>(".view:not(iframe)")].filter(({ style }) => style.visibility === "visible")

const closePopup = (): void => {
  if (popup === undefined) return
  const { id, page, before, watch } = popup
  const hadKeyboard = document.activeElement === page
  clearInterval(watch)
  popup = undefined
  page.remove()
  // Were it with nobody, no page would get a key, wherever the user clicks.
  const next = before?.isConnected ? before : shownPages()[0]
  if (hadKeyboard && next) focusView(next)
  emit("extensions.popupClosed", { id })
}

/** An interface document lies over the page, maybe with a question that an extension would like to put in its own words. */
const isAsked = (): boolean => shownPages().some(isBuried)

const showPopup = (): void => {
  if (popup === undefined || !popup.isSized) return
  const { page } = popup
  const isShown = page.style.visibility === "visible"
  if (isShown === !isAsked()) return
  page.style.visibility = isShown ? "hidden" : "visible"
  if (isShown) return
  focusView(page)
  tellShown(popup)
}

const followPopup = (): void => {
  showPopup()
  if (popup === undefined) return
  const hasKeyboard = document.activeElement === popup.page
  if (hasKeyboard) popup.hadKeyboard = true
  else if (popup.hadKeyboard && !popup.isHeld && !hasModal()) closePopup()
}

const tellShown = ({ id, page, isLoaded }: ShownPopup): void => {
  if (isLoaded && page.style.visibility === "visible") emit("extensions.popupShown", { id })
}

const openPopup = (opened: OpenPopup): void => {
  const before = popup?.before ?? viewGivenKeyboard()
  closePopup()
  const page = makeFrame(`ferrune-popup-${opened.id}`, opened, "extension-popup")
  const watch = setInterval(followPopup, CHECK_MS)
  popup = {
    ...opened,
    page,
    before,
    watch,
    isHeld: false,
    hadKeyboard: false,
    isLoaded: false,
    isSized: false,
  }
  page.addEventListener("load", () => {
    if (popup?.id !== opened.id) return
    popup.isLoaded = true
    tellShown(popup)
  })
  document.body.append(page)
  endIfFlooding(page, () => popup?.page === page && closePopup())
}

const clamp = (value: number, least: number, most: number): number => Math.max(least, Math.min(value, most))

const sizePopup = ({ id, width, height }: { id: number; width: number; height: number }): void => {
  if (popup?.id !== id) return
  const { page, anchor, grows } = popup
  // The address is above the button, or beside the pages where the button is not. It stays in sight, or a popup could show another.
  const top = anchor.y + anchor.height + GAP
  const edge = Math.min(...shownPages().map((shown) => shown.getBoundingClientRect().left))
  const least = anchor.x < edge ? MARGIN : Math.max(MARGIN, edge)
  const wide = clamp(width, LEAST, Math.min(MOST.width, innerWidth - least - MARGIN))
  const high = clamp(height, LEAST, Math.min(MOST.height, innerHeight - top - MARGIN))
  const left = grows === "Right" ? anchor.x : anchor.x + anchor.width - wide
  Object.assign(page.style, {
    width: `${wide}px`,
    height: `${high}px`,
    left: `${clamp(left, least, innerWidth - wide - MARGIN)}px`,
    top: `${top}px`,
  })
  popup.isSized = true
  showPopup()
}

/** What Chromium says of a page's own frame, the page of an extension says for itself. */
const openMenu = ({ page: name, ...target }: GuestMenu): void => {
  for (const [frame, { page }] of covers) if (page.name === name) emit("pages.menu", { frame })
  if (popup?.page.name !== name) return
  pointIn(popup.page, target)
  emit("extensions.popupMenu", { id: popup.id, target })
}

export const functions = register({
  "pages.cover": cover,
  "pages.coverOf": ({ frame }: { frame: string }) => coverOf(frame),
  "pages.uncover": ({ frame }: { frame: string }) => uncover(frame),
  "extensions.menuDue": openMenu,
  "extensions.openPopup": openPopup,
  "extensions.sizePopup": sizePopup,
  "extensions.holdPopup": ({ id }: { id: number }) => {
    if (popup?.id === id) popup.isHeld = true
  },
  "extensions.popupBounds": ({ id }: { id: number }) => {
    if (popup?.id !== id) throw new Error("The popup is closed")
    const { x, y, width, height } = popup.page.getBoundingClientRect()
    return { x, y, width, height }
  },
  "extensions.closePopup": ({ id }: { id: number }) => void (popup?.id === id && closePopup()),
})
