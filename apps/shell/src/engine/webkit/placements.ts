import type { Bounds, View } from "@ferrune/engine"
import { views } from "../chromium/natives.ts"

/** Where a view lies, as far as it covers what is beneath. */
export interface Placement extends Bounds {
  readonly radius: number
  readonly visible: boolean
}

const UNPLACED: Placement = { x: 0, y: 0, width: 0, height: 0, radius: 0, visible: true }

/** Chromium's views, whose places the module must know to leave holes for them in its own pages. */
export const makePlacements = () => {
  const placements = new WeakMap<View, Placement>()
  const listeners = new Set<(view: View) => void>()

  return {
    of: (view: View) => placements.get(view),
    onChange: (listener: (view: View) => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    track: (view: View): View => {
      if (placements.has(view)) return view
      const change = (changes: Partial<Placement>) => {
        placements.set(tracked, { ...(placements.get(tracked) ?? UNPLACED), ...changes })
        for (const listener of [...listeners]) listener(tracked)
      }
      const tracked: View = {
        ...view,
        setBounds: (bounds) => {
          view.setBounds(bounds)
          const { x, y, width, height } = bounds
          change({ x, y, width, height })
        },
        setVisible: (visible) => {
          view.setVisible(visible)
          change({ visible })
        },
        setBorderRadius: (radius) => {
          view.setBorderRadius(radius)
          change({ radius })
        },
      }
      placements.set(tracked, UNPLACED)
      // From here on Chromium's windows list this record.
      views.register(tracked, views.nativeOf(view))
      return tracked
    },
  }
}
export type Placements = ReturnType<typeof makePlacements>
