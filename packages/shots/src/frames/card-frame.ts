import type { Box, Size } from "../layout.ts"
import type { ShotPalette } from "../palette.ts"

export type FrameKind = "none" | "window" | "browser" | "phone" | "tablet" | "laptop"
export type FrameTheme = "auto" | "light" | "dark"

/** A part with round corners, from the body's top-left corner. */
export interface Patch extends Box {
  readonly corner: number
}

export interface Disc {
  readonly x: number
  readonly y: number
  readonly radius: number
}

export interface BodyButton {
  readonly side: "left" | "right"
  readonly top: number
  readonly height: number
}

interface SlabBody {
  readonly kind: "slab"
  readonly depth: number
  /** How far its edges are rounded. */
  readonly round: number
  readonly buttons: ReadonlyArray<BodyButton>
  /** How far the buttons stand out. */
  readonly proud: number
  readonly island: Patch | null
  readonly camera: Disc | null
  readonly port: boolean
}

export interface Deck {
  readonly width: number
  readonly length: number
  readonly thick: number
  readonly corner: number
}

export interface LaptopBody {
  readonly kind: "laptop"
  readonly depth: number
  readonly camera: Disc
  readonly deck: Deck
}

export interface FrameInput {
  readonly theme: FrameTheme
  readonly image: Size
  readonly palette: ShotPalette
  /** Escaped for markup. */
  readonly title: string
  /** The picture is of a web page. */
  readonly page: boolean
}

/** The picture in its frame, in design pixels. */
export interface CardFrame extends Size {
  /** A device's own corner. */
  readonly corner: number | null
  readonly dark: boolean
  /** What is pictured as the face of a card in space. */
  readonly screen: Patch
  /** Drawn in space, around the screen. */
  readonly body: SlabBody | LaptopBody | null
  readonly markup: (picture: string) => string
  readonly rules: string
}

export const FONT = '-apple-system,BlinkMacSystemFont,"SF Pro Text","Segoe UI",Roboto,Helvetica,Arial,sans-serif'
