import { CaptureFailed, type Page, type View } from "@ferrune/engine"
import type { NativeView } from "@ferrune/platform"
import { Effect } from "effect"
import { views } from "./natives.ts"

/** Pictures this area of a page, from its top left corner: four bytes per pixel in blue, green, red, alpha order. */
type CaptureArea = (width: number, height: number) => Promise<Uint8Array | undefined>

/** The engine-neutral record of a native view and the page in it. */
export const viewOf = (view: NativeView, page: Page, capture: CaptureArea): View => {
  const known = views.recordOf(view)
  if (known) return known
  const record: View = {
    ready: Effect.void,
    page,
    setBounds: (bounds) => view.setBounds(bounds),
    setVisible: (visible) => view.setVisible(visible),
    setBorderRadius: (pixels) => view.setBorderRadius(pixels),
    setBackgroundColor: (color) => view.setBackgroundColor(color),
    captureTop: (height) =>
      Effect.suspend(() => {
        if (view.bounds.width <= 0 || page.isDestroyed()) return Effect.undefined
        return Effect.tryPromise({
          try: () => capture(view.bounds.width, height),
          catch: (cause) => new CaptureFailed({ cause }),
        })
      }),
  }
  views.register(record, view)
  return record
}
