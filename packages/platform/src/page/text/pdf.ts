import { setTimeout } from "node:timers/promises"
import type { PageFrame } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"
import { PDF_MARKS_SCRIPT } from "../scripts/document-scripts.ts"
import { runInFrame } from "../scripts/frame-scripts.ts"

const VIEWER = "chrome-extension://mhjfbmdgcfjbbpaeojofohoefgiehjai/"
const LOADS_WITHIN_MS = 10_000
const CHECK_MS = 50

export const isPdf = ({ url }: PageFrame): boolean => url.startsWith(VIEWER)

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
