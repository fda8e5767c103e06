/*
 * Steps a page's zoom in whole percent and keeps it between ZOOM_MIN and ZOOM_MAX.
 */
import { Schema } from "effect"

export const ZOOM_STEP = 10
export const ZOOM_MIN = 30
export const ZOOM_MAX = 300

export const ZoomDirection = Schema.Literals(["In", "Out", "Reset"])
export type ZoomDirection = typeof ZoomDirection.Type

/**
 * From 100, "In" gives 110; from 295 it stops at 300. Only "Reset" ignores the current value. In
 * zoomedFactor, rounding first keeps a factor such as 1.1 from carrying its floating-point error
 * along.
 */
export const zoomed = (zoom: number, direction: ZoomDirection): number => {
  if (direction === "Reset") return 100
  return Math.min(ZOOM_MAX, Math.max(ZOOM_MIN, zoom + (direction === "In" ? ZOOM_STEP : -ZOOM_STEP)))
}

/** Pages have their zoom as a factor. */
export const zoomedFactor = (factor: number, direction: ZoomDirection): number =>
  zoomed(Math.round(factor * 100), direction) / 100
