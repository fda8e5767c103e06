import type { Bounds, HostWindow, View } from "@ferrune/engine"
import type { TabRecord } from "../state/records.ts"
import { peekBounds } from "./bounds.ts"
import {
  drivenUnseen,
  type Geometry,
  geometryOf,
  isPageVisible,
  layerOrder,
  overlayBounds,
  paneOf,
  type Scene,
  viewOf,
} from "./scene.ts"

interface ReconcilerHooks {
  readonly hide: (tab: TabRecord) => void
  readonly show: (tab: TabRecord) => void
  /** The frame that the interface draws around the peek or the side panel changed. */
  readonly publish: () => void
  readonly closing: () => boolean
}

const place = (view: View | null | undefined, bounds: Bounds, visible = true) => {
  view?.setBounds(bounds)
  view?.setVisible(visible)
}

const keyOf = ({ x, y, width, height }: Bounds) => [x, y, width, height].join()

/** Brings the window's views into that order with as few moves as a walk from the bottom needs. */
const restack = (window: HostWindow, wanted: ReadonlyArray<View>, overlay: View) => {
  for (const view of window.views()) if (!wanted.includes(view)) window.removeView(view)
  const current = [...window.views()]
  const put = (view: View, index: number) => {
    const from = current.indexOf(view)
    if (from === index) return
    if (from !== -1) current.splice(from, 1)
    current.splice(index, 0, view)
    window.addView(view, index)
  }
  // The walk would move every other view beneath an overlay that rises.
  if (current[0] === overlay && wanted[0] !== overlay) {
    put(overlay, Math.min(wanted.indexOf(overlay), current.length - 1))
  }
  wanted.forEach(put)
}

/** Keeps the window's views in the order and at the bounds that the scene asks for. */
export const makeViewReconciler = (
  window: HostWindow,
  ui: View,
  overlay: View,
  read: () => Scene,
  hooks: ReconcilerHooks,
) => {
  let presented: ReadonlyArray<TabRecord> = []
  let lastPanel = ""
  const capturing = new Map<View, symbol>()

  const placeSidePanel = (scene: Scene, { panel }: Geometry) => {
    if (!scene.sidePanel) return
    place(scene.sidePanel, panel.page, !scene.editing && scene.fullScreen === null)
    const key = keyOf(panel.card)
    if (key !== lastPanel && !scene.peek) hooks.publish()
    lastPanel = key
  }

  const placePages = (scene: Scene, geometry: Geometry) => {
    const { frame, page, panes } = geometry
    for (const tab of drivenUnseen(scene)) place(tab.view, panes[0] ?? page, tab.problem === null)
    for (const tab of scene.shown) {
      const bounds = tab.id === scene.fullScreen ? frame : paneOf(scene, geometry, tab.id)
      place(viewOf(tab), bounds, isPageVisible(scene, tab))
    }
    if (scene.peek) {
      place(scene.peek, peekBounds(page).page)
      hooks.publish()
    }
    placeSidePanel(scene, geometry)
  }

  const layout = () => {
    if (hooks.closing()) return
    const scene = read()
    for (const { view } of [...scene.shown, ...scene.driving]) if (view) capturing.delete(view)
    restack(window, layerOrder(scene, { ui, overlay, pictured: [...capturing.keys()] }), overlay)
    const geometry = geometryOf(scene, window.contentSize())
    place(ui, geometry.frame)
    place(overlay, overlayBounds(scene, geometry))
    placePages(scene, geometry)
  }

  /** Moves the pages alone, for each step of an animation. */
  const slide = () => {
    const scene = read()
    placePages(scene, geometryOf(scene, window.contentSize()))
  }

  const showTabs = () => {
    const { shown } = read()
    for (const tab of presented) if (tab.view && !shown.includes(tab)) hooks.hide(tab)
    for (const tab of shown) hooks.show(tab)
    presented = shown
    layout()
  }

  /** Keeps a hidden page's view in the window while it is pictured; the answer lets it go. */
  const capture = (view: View) => {
    const token = Symbol()
    capturing.set(view, token)
    return () => {
      if (capturing.get(view) !== token) return
      capturing.delete(view)
      if (!hooks.closing()) window.removeView(view)
    }
  }

  const detach = (view: View) => {
    presented = presented.filter((tab) => tab.view !== null && tab.view !== view)
    capturing.delete(view)
    if (!hooks.closing()) window.removeView(view)
  }

  return { layout, slide, showTabs, capture, detach, geometry: () => geometryOf(read(), window.contentSize()) }
}
