import type { Bounds, Size, View } from "@ferrune/engine"
import { type AddressBarPlace, CONTENT_INSET, pageTopOf, type Split, type TabId } from "@ferrune/protocol"
import type { OverlayFit } from "../asked.ts"
import type { TabRecord } from "../state/records.ts"
import {
  findBounds,
  type SidePanelBounds,
  sidePanelBounds,
  splitBounds,
  tabBounds,
  toastBounds,
  zoomToastBounds,
} from "./bounds.ts"

/** What the main window is to show, read afresh for each layout. */
export interface Scene {
  /** From left to right. */
  readonly shown: ReadonlyArray<TabRecord>
  /** Of the shown tab, when it is narrowed. */
  readonly previewWidth: number | undefined
  /** A capture of the shown tab is being edited in the interface. */
  readonly editing: boolean
  readonly active: TabId | null
  readonly split: Split | undefined
  readonly fullScreen: TabId | null
  readonly driving: ReadonlyArray<TabRecord>
  readonly sidePanel?: View | undefined
  readonly peek: View | undefined
  readonly overlayShown: boolean
  readonly overlayFits: OverlayFit
  readonly splitDrop: boolean
  readonly findTab: TabId | null
  readonly cornerToast: boolean
  readonly left: number
  readonly addressBar: AddressBarPlace
}

export interface Geometry {
  readonly frame: Bounds
  /** The page area, without the side panel. */
  readonly page: Bounds
  readonly panes: ReadonlyArray<Bounds>
  readonly panel: SidePanelBounds
}

const narrowed = (room: Bounds, width: number | undefined): Bounds =>
  width === undefined || width >= room.width
    ? room
    : { ...room, x: room.x + Math.floor((room.width - width) / 2), width }

export const geometryOf = (scene: Scene, { width, height }: Size): Geometry => {
  const top = pageTopOf(scene.addressBar)
  const area = tabBounds(width, height, scene.left, top)
  // Beside the top bar, which ends where the panel begins.
  const panel = sidePanelBounds(area, scene.addressBar === "TopBar" ? CONTENT_INSET : top)
  const room = scene.sidePanel ? panel.tabs : area
  const page = scene.split ? room : narrowed(room, scene.previewWidth)
  const panes = scene.split ? splitBounds(page, scene.split.sizes) : [page]
  return { frame: { x: 0, y: 0, width, height }, page, panes, panel }
}

export const paneOf = (scene: Scene, { panes, page }: Geometry, id: TabId | null): Bounds =>
  panes[scene.shown.findIndex((tab) => tab.id === id)] ?? page

export const overlayBounds = (scene: Scene, geometry: Geometry): Bounds => {
  switch (scene.overlayFits) {
    case "FindBar":
      return findBounds(paneOf(scene, geometry, scene.findTab ?? scene.active))
    case "Toast":
      return scene.cornerToast ? zoomToastBounds(paneOf(scene, geometry, scene.active)) : toastBounds(geometry.page)
    case "Window":
      return scene.splitDrop ? geometry.page : geometry.frame
  }
}

/** The interface beneath it draws the capture or the problem. */
export const isPageVisible = (scene: Scene, tab: TabRecord): boolean => !scene.editing && tab.problem === null

export const drivenUnseen = ({ driving, shown }: Scene): ReadonlyArray<TabRecord> =>
  driving.filter((tab) => !shown.includes(tab))

/** Nothing while the page is still in another window. */
export const viewOf = ({ view, waking }: TabRecord): View | null => (waking?.isElsewhere ? null : view)

const viewsOf = (tabs: ReadonlyArray<TabRecord>): ReadonlyArray<View> => tabs.flatMap((tab) => viewOf(tab) ?? [])

/** Driven pages lie in the first pane, so only an opaque page there hides them. */
const hidesDriven = (scene: Scene): boolean => {
  const front = scene.shown[0]
  return front?.view != null && front.waking === null && isPageVisible(scene, front)
}

interface Layers {
  readonly ui: View
  readonly overlay: View
  /** Hidden pages that are being pictured, the oldest first. */
  readonly pictured: ReadonlyArray<View>
}

/** The window's views from bottom to top. */
export const layerOrder = (scene: Scene, { ui, overlay, pictured }: Layers): ReadonlyArray<View> => {
  const driven = viewsOf(drivenUnseen(scene))
  const behindPages = hidesDriven(scene)
  return [
    ...(scene.overlayShown ? [] : [overlay]),
    ...pictured,
    ...(behindPages ? [ui, ...driven] : [...driven, ui]),
    ...viewsOf(scene.shown.filter((tab) => tab.id !== scene.fullScreen)),
    ...(scene.sidePanel ? [scene.sidePanel] : []),
    ...viewsOf(scene.shown.filter((tab) => tab.id === scene.fullScreen)),
    ...(scene.overlayShown ? [overlay] : []),
    ...(scene.peek ? [scene.peek] : []),
  ]
}
