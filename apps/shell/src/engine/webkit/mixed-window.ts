import type { HostWindow, View } from "@ferrune/engine"
import { windows } from "../chromium/natives.ts"
import type { Placements } from "./placements.ts"

/** x, y, width, height and corner radius, in the window's content. */
type Hole = readonly [number, number, number, number, number]

interface Stack {
  readonly op: "stack"
  /** From the bottom to the top; WebKit's pages have negative numbers. */
  readonly pages: ReadonlyArray<number>
  /** For each page the places where Chromium's views above show through it. */
  readonly holes: ReadonlyArray<ReadonlyArray<Hole>>
}

export const isChromium = (view: View): boolean => view.page.id > 0

export const holesOf = (
  list: ReadonlyArray<View>,
  placementOf: Placements["of"],
): ReadonlyArray<ReadonlyArray<Hole>> => {
  const holeOf = (view: View): ReadonlyArray<Hole> => {
    const place = isChromium(view) ? placementOf(view) : undefined
    if (!place?.visible || place.width <= 0 || place.height <= 0) return []
    return [[place.x, place.y, place.width, place.height, place.radius]]
  }
  return list.map((view, at) => (isChromium(view) ? [] : list.slice(at + 1).flatMap(holeOf)))
}

/** A window of Chromium's in which the module draws WebKit's pages. */
export const mixedWindow = (
  base: HostWindow,
  placements: Placements,
  send: (stack: Stack, window: number) => void,
): HostWindow => {
  const native = windows.nativeOf(base)
  let list: ReadonlyArray<View> = []
  let isWaiting = false

  const sendStack = () => {
    // The window gets its number when it opens, and with it the stack.
    if (native.isDestroyed || native.chromiumId === undefined) return
    const pages = list.map(({ page }) => page.id)
    send({ op: "stack", pages, holes: holesOf(list, placements.of) }, native.chromiumId)
  }
  native.on("opened", sendStack)

  const stopListening = placements.onChange((view) => {
    if (isWaiting || !list.includes(view)) return
    isWaiting = true
    setImmediate(() => {
      isWaiting = false
      sendStack()
    })
  })
  native.on("closed", stopListening)

  const mixed: HostWindow = {
    ...base,
    views: () => [...list],
    addView: (view, index = Number.POSITIVE_INFINITY) => {
      const others = list.filter((other) => other !== view)
      const at = Math.min(index, others.length)
      if (list[at] === view) return
      list = others.toSpliced(at, 0, view)
      if (isChromium(view)) base.addView(view, list.slice(0, at).filter(isChromium).length)
      sendStack()
    },
    removeView: (view) => {
      if (!list.includes(view)) return
      list = list.filter((other) => other !== view)
      if (isChromium(view)) base.removeView(view)
      sendStack()
    },
  }
  windows.register(mixed, native)
  return mixed
}
