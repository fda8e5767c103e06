import { mount } from "../../runtime/index.ts"
import type { SidebarMessage } from "./message.ts"

type EdgeMessage = Extract<
  SidebarMessage,
  { readonly _tag: "PressedSidebarEdge" | "DraggedSidebarEdge" | "ReleasedSidebarEdge" }
>

/** Follows a drag of the sidebar's edge. The width itself comes back with the state. */
export const TrackSidebarEdge = mount<{}, EdgeMessage>("sidebar/TrackEdge", (edge, _, tell) => {
  const ending = new AbortController()
  const { signal } = ending
  let pressedAt: number | undefined
  const release = () => {
    if (pressedAt === undefined) return
    pressedAt = undefined
    tell({ _tag: "ReleasedSidebarEdge" })
  }
  const press = ({ button, pointerId, clientX }: PointerEvent) => {
    if (button !== 0) return
    edge.setPointerCapture(pointerId)
    pressedAt = clientX
    tell({ _tag: "PressedSidebarEdge" })
  }
  const move = ({ clientX }: PointerEvent) => {
    if (pressedAt !== undefined) tell({ _tag: "DraggedSidebarEdge", dx: clientX - pressedAt })
  }
  edge.addEventListener("pointerdown", press, { signal })
  edge.addEventListener("pointermove", move, { signal })
  edge.addEventListener("pointerup", release, { signal })
  edge.addEventListener("lostpointercapture", release, { signal })
  return {
    end: () => {
      release()
      ending.abort()
    },
  }
})
