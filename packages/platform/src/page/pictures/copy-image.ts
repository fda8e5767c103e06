/*
 * Gets a PNG of the picture in two ways. The frame's own document is asked to draw it first, and
 * only when that gives no string are the loaded bytes fetched over the frame's session and
 * converted.
 */
import { callOf } from "../../script-call.ts"
import type { MenuTarget } from "../../shared/page-channels.ts"
import type { PageFrame } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"
import { PICTURE_SCRIPT } from "../scripts/document-scripts.ts"
import { runIsolated } from "../scripts/frame-scripts.ts"
import { DRIVER_WORLD } from "../scripts/page-scripts.ts"

const drawn = async (frame: PageFrame, { x, y }: MenuTarget): Promise<Buffer | undefined> => {
  const url = await runIsolated(frame, DRIVER_WORLD, callOf(PICTURE_SCRIPT, "drawPicture", x, y))
  // Only what follows the first comma is base64: "data:image/png;base64,AAAA" leaves "AAAA".
  return typeof url === "string" ? Buffer.from(url.slice(url.indexOf(",") + 1), "base64") : undefined
}

/** The picture as it was loaded, also from another site. */
const loaded = async (frame: PageFrame, url: string): Promise<Buffer | undefined> => {
  // A data: or blob: address ends here, and copyImage then leaves the clipboard as it was.
  if (!/^https?:/.test(url)) return undefined
  const { content, base64Encoded } = await frame.session.send("Page.getResourceContent", { frameId: frame.id, url })
  const { default: sharp } = await import("sharp")
  // A body can arrive as plain text, as an SVG may, so the flag picks the decoding before sharp
  // makes a PNG.
  return sharp(Buffer.from(content, base64Encoded ? "base64" : "utf8"))
    .png()
    .toBuffer()
}

/** Puts the picture that the last context menu was opened on into the clipboard. */
export const copyImage = async (page: NativePage): Promise<void> => {
  const { last } = page.menus
  const host = page.frame?.host
  if (last === undefined || host === undefined) return
  const { frame, target } = last
  const png = (await drawn(frame, target)) ?? (await loaded(frame, target.sourceUrl))
  if (png) await host.call("clipboard.writePicture", { png: png.toString("base64") })
}
