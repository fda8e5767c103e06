import type { FrameKind, FrameTheme } from "./frames/card-frame.ts"
import type { Size } from "./layout.ts"
import type { LensKind } from "./lens.ts"
import type { OverlayKind } from "./overlays/overlays.ts"
import type { ShadowKind } from "./shadows.ts"

export type BorderKind = "none" | "glass" | "solid"

/** A shot's look with nothing left out. Strengths and shares of 1 stand for 100 percent. */
export interface ShotStyle {
  readonly canvas: Size | "auto"
  readonly background: string
  /** In design units. */
  readonly backgroundBlur: number
  readonly noise: number
  readonly frame: FrameKind
  readonly theme: FrameTheme
  /** The picture is of a web page. */
  readonly page: boolean
  readonly title: string
  readonly border: BorderKind
  /** In canvas pixels; null for the frame's own. */
  readonly radius: number | null
  readonly shadow: ShadowKind
  readonly shadowStrength: number
  /** In percent of the canvas's shorter side. */
  readonly padding: number
  readonly fit: "contain" | "width" | "height"
  readonly zoom: number
  readonly position: string
  /** In percent of the canvas. */
  readonly offsetX: number
  readonly offsetY: number
  readonly tilt: string
  readonly rotate: number
  readonly overlay: OverlayKind
  readonly overlayMode: "shade" | "light"
  readonly overlayStrength: number
  readonly lens: LensKind
  readonly focus: number
  readonly lensStrength: number
}
