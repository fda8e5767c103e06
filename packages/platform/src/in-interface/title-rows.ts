import { isFree } from "./move-window.ts"

/** Most changes come in several steps. */
const SETTLES_MS = 100

const controlsIn = (element: Element): ReadonlyArray<Element> =>
  [...element.children].flatMap((child) => {
    if (isFree(child)) return controlsIn(child)
    return child.checkVisibility({ opacityProperty: true }) ? [child] : []
  })

const placeOf = (element: Element, region: "drag" | "no-drag"): string => {
  const { left, top, width, height } = element.getBoundingClientRect()
  return `app-region: ${region}; left: ${left}px; top: ${top}px; width: ${width}px; height: ${height}px`
}

const placesIn = (row: Element): ReadonlyArray<string> => [
  placeOf(row, "drag"),
  ...controlsIn(row).map((control) => placeOf(control, "no-drag")),
]

/**
 * Hands the title rows over to the desktop, which tiles a window that is dragged to an edge. Chromium does so by the places that the
 * window's own document marks, and so they are marked there too: each row, and what isn't free in it.
 */
export const handOverTitleRows = (): void => {
  const rows = parent.document.createElement("div")
  rows.className = "title-rows"
  let last = ""
  let isDue = false
  const mark = () => {
    isDue = false
    // What lies beneath a modal dialog is deaf.
    const shown = document.querySelector(":modal") ? [] : [...document.querySelectorAll(".title-row")]
    const places = shown.flatMap(placesIn)
    if (places.join() === last) return
    last = places.join()
    rows.replaceChildren(...places.map((style) => Object.assign(parent.document.createElement("i"), { style })))
    // What comes later in that document takes its place back from them.
    if (!rows.isConnected) parent.document.body.prepend(rows)
    frameElement?.classList.add("with-title-rows")
  }
  const markSoon = () => {
    if (!isDue) setTimeout(mark, SETTLES_MS)
    isDue = true
  }
  new MutationObserver(markSoon).observe(document, {
    subtree: true,
    childList: true,
    attributes: true,
    characterData: true,
  })
  for (const type of ["resize", "transitionend", "focusin", "focusout"]) addEventListener(type, markSoon)
  addEventListener("pagehide", () => rows.remove())
}
