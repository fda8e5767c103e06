/*
 * Computes where pages, panels, toasts and small windows lie, as pure functions from boxes to
 * boxes. `tabBounds` gives the room for pages, and the other functions cut or place their boxes
 * within an area like it. Sizes are held at zero or above, so a tiny window gives empty boxes and
 * not negative ones. Boxes that the overlay draws in are larger than what is seen, by the room for
 * a shadow on each side.
 */
import type { Bounds } from "@ferrune/engine"
import {
  CONTENT_INSET,
  PEEK_HEADER_HEIGHT,
  paneSpans,
  SIDE_PANEL_HEADER_HEIGHT,
  SIDE_PANEL_WIDTH,
  SPLIT_GAP,
} from "@ferrune/protocol"

const FIND_BAR = { width: 340, height: 44, inset: 12 }
const TOAST = { width: 280, height: 40, inset: 16 }
const ZOOM_TOAST = { width: 120, height: 32, inset: 12 }
/** Around what the overlay draws in a small view, for its shadow. */
const SHADOW_ROOM = 16
const PEEK_MARGIN = 48
const PEEK_MAX_WIDTH = 1180

const rightOf = (box: Bounds) => box.x + box.width
const bottomOf = (box: Bounds) => box.y + box.height

/**
 * Moves the top down and keeps the bottom in place, as long as the card is higher than its header.
 */
const below = (header: number, card: Bounds): Bounds => ({
  ...card,
  y: card.y + header,
  height: Math.max(0, card.height - header),
})

/** The room of the pages in a window's content. */
export const tabBounds = (width: number, height: number, left: number, top: number): Bounds => {
  // Rounded before the width is taken from it, so the right edge stays at the inset while `left`
  // passes through fractions.
  const x = Math.round(left)
  return {
    x,
    y: top,
    width: Math.max(0, width - x - CONTENT_INSET),
    height: Math.max(0, height - top - CONTENT_INSET),
  }
}

export interface SidePanelBounds {
  readonly card: Bounds
  /** The card without its header. */
  readonly page: Bounds
  /** What is left for the tabs. */
  readonly tabs: Bounds
}

/**
 * `top` is apart from `area.y` because the panel may begin higher than the pages: with pages from
 * 42 and a top of 8, both still end at 892.
 */
export const sidePanelBounds = (area: Bounds, top: number): SidePanelBounds => {
  const width = Math.min(SIDE_PANEL_WIDTH, area.width)
  const card = { x: rightOf(area) - width, y: top, width, height: Math.max(0, bottomOf(area) - top) }
  return {
    card,
    page: below(SIDE_PANEL_HEADER_HEIGHT, card),
    tabs: { ...area, width: Math.max(0, area.width - width - SPLIT_GAP) },
  }
}

export const splitBounds = (area: Bounds, sizes: ReadonlyArray<number>): ReadonlyArray<Bounds> =>
  paneSpans(area.x, area.width, sizes, SPLIT_GAP).map((span) => ({ ...span, y: area.y, height: area.height }))

/** In the pane's top right corner, and never wider than the pane. */
const cornerBounds = (pane: Bounds, box: typeof FIND_BAR): Bounds => {
  // Only the visible width shrinks with the pane; the shadow's room is added afterwards and
  // remains even at a visible width of 0.
  const width = Math.max(0, Math.min(box.width, pane.width - 2 * box.inset)) + 2 * SHADOW_ROOM
  return {
    x: Math.round(rightOf(pane) - box.inset + SHADOW_ROOM - width),
    y: Math.round(pane.y + box.inset - SHADOW_ROOM),
    width,
    height: box.height + 2 * SHADOW_ROOM,
  }
}

export const findBounds = (pane: Bounds): Bounds => cornerBounds(pane, FIND_BAR)
export const zoomToastBounds = (pane: Bounds): Bounds => cornerBounds(pane, ZOOM_TOAST)

/**
 * The shadow's room equals the inset, so the view ends right at the page's bottom: 892 - 16 - 40 -
 * 16 = 820, and 820 + 72 = 892.
 */
export const toastBounds = (page: Bounds): Bounds => {
  const width = TOAST.width + 2 * SHADOW_ROOM
  return {
    x: Math.round(page.x + (page.width - width) / 2),
    y: Math.round(bottomOf(page) - TOAST.inset - TOAST.height - SHADOW_ROOM),
    width,
    height: TOAST.height + 2 * SHADOW_ROOM,
  }
}

export const peekBounds = (area: Bounds): { readonly card: Bounds; readonly page: Bounds } => {
  // 6% of the width, up to 48. It is kept on both sides, but taken from the height only once, half
  // above and half below.
  const margin = Math.min(PEEK_MARGIN, Math.round(area.width * 0.06))
  const width = Math.max(0, Math.min(PEEK_MAX_WIDTH, area.width - 2 * margin))
  const card = {
    x: area.x + Math.round((area.width - width) / 2),
    y: area.y + Math.round(margin / 2),
    width,
    height: Math.max(0, area.height - margin),
  }
  return { card, page: below(PEEK_HEADER_HEIGHT, card) }
}

/** The page below the toolbar of a small window. */
export const littleWindowPageBounds = (width: number, height: number, toolbar: number): Bounds => ({
  x: CONTENT_INSET,
  y: toolbar,
  width: Math.max(0, width - 2 * CONTENT_INSET),
  height: Math.max(0, height - toolbar - CONTENT_INSET),
})

/**
 * Whole numbers at each step; a share of 0 or 1 gives exactly the ends when those are whole.
 */
const lerp = (from: number, to: number, share: number) => Math.round(from + (to - from) * share)

const lerpBounds = (from: Bounds, to: Bounds, share: number): Bounds => ({
  x: lerp(from.x, to.x, share),
  y: lerp(from.y, to.y, share),
  width: lerp(from.width, to.width, share),
  height: lerp(from.height, to.height, share),
})

/** A small window on its way to the main window's place, its page on the way to that of a tab. */
export const littleWindowGrowth = (
  from: Bounds,
  to: Bounds,
  toolbar: number,
  left: number,
  top: number,
  share: number,
): { readonly window: Bounds; readonly page: Bounds } => ({
  window: lerpBounds(from, to, share),
  page: lerpBounds(
    littleWindowPageBounds(from.width, from.height, toolbar),
    tabBounds(to.width, to.height, left, top),
    share,
  ),
})
