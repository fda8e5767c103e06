import { command, drawn } from "@ferrune/interface/runtime"

export const CANVAS = "Studio.canvas"
const LONGEST_SENT = 22_000_000
const LONGEST_ASKED = 1_398_000
const LONGEST_SIDE = 1600

const findCanvas = async (): Promise<HTMLCanvasElement | null> => {
  await drawn()
  return document.querySelector(`canvas[data-name="${CANVAS}"]`)
}

/** The drawn picture as it is, or nothing when it is too large to be sent. */
export const exportPicture = command("studio/Export", {
  run: async (_: {}) => {
    const png = (await findCanvas())?.toDataURL("image/png")
    return png !== undefined && png.length <= LONGEST_SENT ? png : undefined
  },
})

export const scaledSize = (width: number, height: number) => {
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height))
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

/** A smaller copy for the assistant, or nothing when even that is too large. */
export const exportCopy = command("studio/ExportCopy", {
  run: async (_: {}) => {
    const canvas = await findCanvas()
    if (canvas === null) return undefined
    const copy = Object.assign(document.createElement("canvas"), scaledSize(canvas.width, canvas.height))
    copy.getContext("2d")?.drawImage(canvas, 0, 0, copy.width, copy.height)
    const png = copy.toDataURL("image/png")
    if (png.length <= LONGEST_ASKED) return png
    const jpeg = copy.toDataURL("image/jpeg", 0.78)
    return jpeg.length <= LONGEST_ASKED ? jpeg : undefined
  },
})
