import type { Effect } from "effect"
import type { CaptureFailed, ViewFailed } from "./errors.ts"
import type { Bounds } from "./geometry.ts"
import type { Page } from "./page.ts"

/** The placeable view of one page in a window. */
export interface View {
  readonly ready: Effect.Effect<void, ViewFailed>
  readonly page: Page
  /** In window content coordinates. */
  readonly setBounds: (bounds: Bounds) => void
  readonly setVisible: (visible: boolean) => void
  readonly setBorderRadius: (pixels: number) => void
  /** Shown where the page draws nothing, as "#rrggbbaa". */
  readonly setBackgroundColor: (color: string) => void
  /** The top strip, four bytes per pixel in blue, green, red, alpha order; none when there is nothing to picture. */
  readonly captureTop: (height: number) => Effect.Effect<Uint8Array | undefined, CaptureFailed>
}
