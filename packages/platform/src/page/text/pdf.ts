import { setTimeout } from "node:timers/promises"
import { callOf } from "../../script-call.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { FrameTree, PageFrame } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"
import { PDF_LINKS_SCRIPT, PDF_MARKS_SCRIPT } from "../scripts/document-scripts.ts"
import { runInFrame, runIsolated } from "../scripts/frame-scripts.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"

const VIEWER = "chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai/"
const LOADS_WITHIN_MS = 10_000
const CHECK_MS = 50

export const isPdf = ({ url }: PageFrame): boolean => url.startsWith(VIEWER)

/** The frame that speaks for this one: to others, a viewer is the file that it shows. */
export const withoutViewer = (frame: PageFrame, tree: FrameTree | undefined): PageFrame =>
  (isPdf(frame) && tree?.get(frame.parentId ?? "")) || frame

/** Its links lead the page, and open tabs, as those of any document do. */
export const followPdfLinks = (frame: PageFrame): void => {
  void unlessGone(
    Promise.all([
      runIsolated(frame, DRIVER_WORLD, callOf(PDF_LINKS_SCRIPT, "clickLinks")),
      runInFrame(frame, callOf(PDF_LINKS_SCRIPT, "takeLinks")),
    ]),
  )
}

/** Calls a function of our script in Chromium's viewer. */
export const askPdf = (frame: PageFrame, call: string): Promise<unknown> =>
  runInFrame(frame, `(globalThis.ferruneMarks ?? ${PDF_MARKS_SCRIPT}, ferruneMarks).${call}`)

/** The text of the PDF that the page shows; nothing for other pages. The viewer comes a moment after its page. */
export const pdfTextOf = async (page: NativePage): Promise<string | undefined> => {
  const { tree } = await page.opened()
  if (!(await runInFrame(tree.main, `document.contentType === "application/pdf"`))) return undefined
  for (let waited = 0; waited < LOADS_WITHIN_MS; waited += CHECK_MS) {
    const viewer = page.frames.find(isPdf)
    const text = viewer && (await askPdf(viewer, "read()"))
    if (typeof text === "string") return text
    await setTimeout(CHECK_MS)
  }
  throw new Error("The PDF has not loaded")
}
