import { pageDraftsOf } from "../drafts.ts"
import type { Shape, ShapeKind } from "./shapes.ts"

export type Drawing = {
  readonly shapes: ReadonlyArray<Shape>
  readonly kind: ShapeKind
  readonly label: string
}

/** What was drawn on a capture and has neither left the studio nor been closed there. */
export const captureDrafts = pageDraftsOf<Drawing & { readonly picture: string }>("Capture")
