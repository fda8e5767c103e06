import type { WindowReading } from "../shared/host-events.ts"
import { takeKeys } from "../shared/keyboard/take-keys.ts"
import { colorEdge } from "./edge.ts"
import { watchTyping } from "./keyboard/type-ahead.ts"
import { emit, register } from "./registry.ts"

const STATES = ["minimized", "maximized", "fullscreen"] as const
const MAX_FRAME = 8
const ZOOMED_BY = 4 * MAX_FRAME
/** Nothing tells that a window moved, or that its colours changed. */
const CHECK_MS = 1_000
/** Until then the main process may take the window from a maximum back to the dot that it began as, and on to its size. */
const PLACED_WITHIN_MS = 2_000

const queries = STATES.map((state) => [state, matchMedia(`(display-state: ${state})`)] as const)
let minimum = { width: 0, height: 0 }
let isFocused = document.hasFocus()
let last = ""
let frame = 0

/** Chromium has made everything in the window larger or smaller. */
export const isZoomed = (): boolean =>
  [outerWidth - innerWidth, outerHeight - innerHeight].every((edges) => edges < 0 || edges > ZOOMED_BY)

const read = (): WindowReading => {
  const isSized = !isZoomed()
  // While the window changes its size, the two are told at different times.
  if (isSized) frame = Math.min(MAX_FRAME, Math.max(0, (outerWidth - innerWidth) / 2))
  return {
    x: screenX + frame,
    y: screenY + frame,
    width: isSized ? innerWidth : outerWidth - 2 * frame,
    height: isSized ? innerHeight : outerHeight - 2 * frame,
    frame,
    state: queries.find(([, query]) => query.matches)?.[0] ?? "normal",
    isHidden: document.hidden,
    isFocused,
  }
}

/** Where this document begins on the screen. */
export const cornerOnScreen = (): { readonly x: number; readonly y: number } => read()

const report = (): void => {
  const reading = read()
  const text = JSON.stringify(reading)
  if (text === last) return
  last = text
  emit("window.reading", reading)
}

const keepMinimum = (): void => {
  const { width, height, frame, state } = read()
  if (state !== "normal" || (width >= minimum.width && height >= minimum.height)) return
  resizeTo(Math.max(width, minimum.width) + 2 * frame, Math.max(height, minimum.height) + 2 * frame)
}

const checkFocus = (): void => {
  isFocused = document.hasFocus()
  report()
}

/** Hears the focus of a document of this window; pages tell theirs to the main process. */
export const watchFocus = (target: Window): void => {
  target.addEventListener("focus", checkFocus)
  // On its way into a page, the focus still counts as this document's while the event lasts.
  target.addEventListener("blur", () => setTimeout(checkFocus))
}

addEventListener("resize", () => {
  keepMinimum()
  report()
})
for (const [, query] of queries) query.addEventListener("change", report)
document.addEventListener("visibilitychange", report)
addEventListener("online", () => emit("window.online"))
setInterval(() => {
  checkFocus()
  colorEdge()
}, CHECK_MS)
watchFocus(window)
watchTyping(window)
takeKeys((key) => emit("window.key", key))

/** The question reaches the main process at once. */
const ASKED_WITHIN_MS = 1_000
let askedAt = Number.NEGATIVE_INFINITY

// Chromium asks this question in place of the main process, which answers it before the user sees it.
addEventListener("beforeunload", (event) => {
  askedAt = performance.now()
  event.preventDefault()
})

/** Chromium doesn't paint at all what can't be seen, as on a locked screen. */
const PAINTS_WITHIN_MS = 300

const within = (happened: Promise<unknown>): Promise<unknown> =>
  Promise.race([happened, new Promise((resolve) => setTimeout(resolve, PAINTS_WITHIN_MS))])

const painted = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))

/** A window that began as a dot takes its size once it has a colour. */
const grow = async ({ width, height }: { width: number; height: number }): Promise<void> => {
  await within(painted())
  const grown = new Promise((resolve) => addEventListener("resize", resolve, { once: true }))
  resizeTo(width + outerWidth - innerWidth, height + outerHeight - innerHeight)
  await within(grown)
}

export const functions = register({
  "window.grow": grow,
  "window.painted": () => within(painted()),
  "window.checkFocus": checkFocus,
  "window.isLeaving": () => performance.now() < askedAt + ASKED_WITHIN_MS,
  "window.open": ({ title, ...limits }: { width: number; height: number; title?: string }) => {
    setTimeout(() => {
      minimum = limits
      keepMinimum()
    }, PLACED_WITHIN_MS)
    if (title !== undefined) document.title = title
    // The main process heard nothing of what was told before now.
    last = ""
    checkFocus()
  },
})
