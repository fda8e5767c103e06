import { emit } from "../registry.ts"
import { restoreZooms } from "./pages.ts"
import { frameNameOf } from "./shown-frames.ts"

const RESTS_MS = 120

/**
 * Chromium gives no pinch to a controlled frame: it magnifies the whole window. Once the fingers rest the window goes back,
 * and the page under them takes the magnification over.
 */
const handOver = ({ scale, offsetLeft, offsetTop }: VisualViewport): void => {
  // The point that stayed in its place.
  const [x = 0, y = 0] = [offsetLeft, offsetTop].map((offset) => (offset * scale) / (scale - 1))
  const element = document.elementFromPoint(Math.min(x, innerWidth - 1), Math.min(y, innerHeight - 1))
  const frame = element && frameNameOf(element)
  if (frame) {
    const { left, top } = element.getBoundingClientRect()
    emit("pages.pinched", { frame, factor: scale, x: x - left, y: y - top })
  }
  emit("window.pinched")
}

let resting: ReturnType<typeof setTimeout> | undefined
let lastScale = 1

visualViewport?.addEventListener("resize", function () {
  if (this.scale === lastScale) return
  lastScale = this.scale
  clearTimeout(resting)
  // With each change every page has lost its zoom.
  resting = setTimeout(() => (this.scale > 1 ? handOver(this) : restoreZooms()), RESTS_MS)
})
