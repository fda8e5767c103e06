import { Schema } from "effect"

export const ZOOM_STEP = 10
export const ZOOM_MIN = 30
export const ZOOM_MAX = 300

export const ZoomDirection = Schema.Literals(["In", "Out", "Reset"])
export type ZoomDirection = typeof ZoomDirection.Type
