/*
 * Shows a list of suggestions beside a field of a page and reports which row is pressed. A call to
 * show fills and places the list, opening one first unless that page has it already. One list
 * exists at a time, in `shown`, and it goes when its page loses the keyboard or is hidden, or on
 * request.
 */
import type { Point } from "@ferrune/engine"
import { frameOf } from "../pages/shown-frames.ts"
import { emit, register } from "../registry.ts"
import { createFloating, element, focusAgain } from "./modal.ts"

interface ShownSuggestions {
  readonly frame: string
  readonly rows: ReadonlyArray<{ readonly value: string; readonly label: string }>
  readonly chosen: number
  /** The field's corners in its page's view. */
  readonly from: Point
  readonly to: Point
}

const MAX_HEIGHT = 320
const GAP = 4

let shown: { readonly frame: string; readonly list: HTMLElement; readonly stop: AbortController } | undefined

const hide = (): void => {
  // Takes the listeners off the page's frame too; else they would pile up with each list.
  shown?.stop.abort()
  shown?.list.remove()
  shown = undefined
}

const open = (frame: string): HTMLElement => {
  hide()
  const list = Object.assign(createFloating("menu suggestions"), { role: "listbox" })
  const stop = new AbortController()
  // A page that hangs or is gone doesn't take its list back.
  for (const type of ["blur", "exit", "buried", "removed"]) frameOf(frame).addEventListener(type, hide, stop)
  list.addEventListener("pointerdown", (event) => {
    event.preventDefault()
    // -1 when the press hit the list but no row: nothing is chosen then.
    const row = [...list.children].findIndex((item) => item.contains(event.target as Node))
    focusAgain(frameOf(frame))
    if (row !== -1) emit("pages.suggestion", { frame, row })
  })
  shown = { frame, list, stop }
  return list
}

/** Never beyond the page: what it writes there would pass for the browser's own words. */
const place = (list: HTMLElement, page: DOMRect, from: Point, to: Point): void => {
  const within = (value: number, most: number) => Math.max(0, Math.min(value, most))
  const [above, below] = [within(from.y - GAP, page.height), within(page.height - to.y - GAP, page.height)]
  // With 496 above and 66 below, 66 is less than 320, so the list goes above, at most 320 high.
  const isBelow = below >= Math.min(above, MAX_HEIGHT)
  Object.assign(list.style, {
    minWidth: `${within(to.x - from.x, page.width)}px`,
    maxWidth: `${page.width}px`,
    maxHeight: `${Math.min(MAX_HEIGHT, isBelow ? below : above)}px`,
  })
  // Measured only now, since the limits set before change the list's size.
  list.style.left = `${page.left + within(from.x, page.width - list.offsetWidth)}px`
  list.style.top = `${page.top + (isBelow ? page.height - below : above - list.offsetHeight)}px`
}

const show = ({ frame, rows, chosen, from, to }: ShownSuggestions): void => {
  if (document.activeElement !== frameOf(frame)) return
  const list = shown?.frame === frame ? shown.list : open(frame)
  const items = rows.map(({ value, label }, row) =>
    element(
      "div",
      { className: "item", role: "option", ariaSelected: String(row === chosen) },
      element("span", {}, value),
      element("kbd", {}, label),
    ),
  )
  list.replaceChildren(...items)
  place(list, frameOf(frame).getBoundingClientRect(), from, to)
  // An index outside the rows, such as -1, marks and scrolls to none.
  items[chosen]?.scrollIntoView({ block: "nearest" })
}

export const functions = register({
  "pages.showSuggestions": show,
  "pages.hideSuggestions": ({ frame }: { frame: string }) => void (shown?.frame === frame && hide()),
})
