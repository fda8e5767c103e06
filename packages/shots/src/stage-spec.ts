import type { BodyButton, Disc, Patch } from "./frames/card-frame.ts"

type Finish = "light" | "dark"

interface Body {
  readonly width: number
  readonly height: number
  readonly corner: number
  readonly depth: number
  readonly finish: Finish
}

export interface SheetModel extends Body {
  readonly kind: "sheet"
}

export interface SlabModel extends Body {
  readonly kind: "slab"
  readonly round: number
  readonly screen: Patch
  readonly island: Patch | null
  readonly camera: Disc | null
  readonly buttons: ReadonlyArray<BodyButton>
  readonly proud: number
  readonly port: boolean
}

export interface LaptopModel extends Body {
  readonly kind: "laptop"
  readonly screen: Patch
  readonly camera: Disc
  readonly deck: {
    readonly length: number
    readonly thick: number
    readonly corner: number
    /** Degrees out of the lid's plane. */
    readonly fold: number
  }
}

/** The body that is drawn in space. Places inside it are measured from its top-left corner, y downward. */
export type StageModel = SheetModel | SlabModel | LaptopModel

/** How the stage page draws the card, in CSS pixels of the canvas. */
export interface StageSpec {
  readonly width: number
  readonly height: number
  /** Image pixels for each canvas pixel. */
  readonly ratio: number
  /** The card's middle, from the canvas's top-left corner. */
  readonly origin: { readonly x: number; readonly y: number }
  /** How far the eye is from it. */
  readonly eye: number
  readonly turn: { readonly x: number; readonly y: number; readonly z: number }
  readonly model: StageModel
  /** The radius of the lens's opening. */
  readonly aperture: number
  /** How far before the card's middle the plane in focus lies. */
  readonly focus: number
  readonly bloom: number
  readonly haze: number
  readonly fringe: number
  /** How strongly the glass over the face reflects. */
  readonly sheen: number
}

export interface StageReport {
  readonly passes: number
  readonly ms: number
  readonly drawnBy: string
}
