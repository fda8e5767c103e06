import { emit } from "../registry.ts"
import { frameNameOf } from "./shown-frames.ts"

const tell = ({ type, clientX, clientY }: DragEvent): void => {
  const [, beneath] = type === "dragleave" ? [] : document.elementsFromPoint(clientX, clientY)
  const { left, top } = beneath?.getBoundingClientRect() ?? { left: 0, top: 0 }
  const frame = beneath && frameNameOf(beneath)
  emit("files.dragged", { frame, x: clientX - left, y: clientY - top, isDropped: type === "drop" })
}

/** Lies over all views while a file is dragged: Chromium gives no page the files that another document drags. */
const layCover = (): void => {
  const cover = Object.assign(document.createElement("div"), { className: "drag-cover" })
  for (const type of ["dragover", "dragleave", "drop"] as const)
    cover.addEventListener(type, (event) => {
      event.preventDefault()
      tell(event)
    })
  // The pointer tells of these again once the drag has ended, wherever that was.
  for (const type of ["drop", "pointermove", "pointerdown"]) cover.addEventListener(type, () => cover.remove())
  document.body.append(cover)
}

/** Follows a document of the interface. */
export const watchDrags = ({ contentWindow }: HTMLIFrameElement): void =>
  contentWindow?.addEventListener("dragstart", ({ dataTransfer, defaultPrevented }) => {
    // Chromium ends a drag whose source is covered before it has begun.
    if (dataTransfer?.files.length && !defaultPrevented) setTimeout(layCover)
  })
