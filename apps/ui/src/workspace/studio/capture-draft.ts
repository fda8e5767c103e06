import { draftsOf } from "../drafts.ts"
import type { Place } from "../place.ts"
import type { Shape, ShapeKind } from "./shapes.ts"

export type Drawing = {
  readonly shapes: ReadonlyArray<Shape>
  readonly kind: ShapeKind
  readonly label: string
}

/** What was drawn on a capture and has neither left the studio nor been closed there. */
export const captureDrafts = draftsOf<Drawing & { readonly tab: string; readonly picture: string }>("Capture")

/** The capture that lies over this place: it stays with its tab, and outlasts that. */
export const captureOver = (place: Place): string | undefined => {
  const draft = captureDrafts.find(place)
  const isElsewhere = draft?.tab !== place.tab && place.tabs.some(({ id }) => id === draft?.tab)
  return isElsewhere ? undefined : draft?.picture
}
