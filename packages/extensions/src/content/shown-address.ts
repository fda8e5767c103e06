import type { FrameTree, PageFrame } from "@ferrune/platform"
import { isSite } from "../shared/match-pattern.ts"

/** What frames a document without an address of its own. */
const around = (tree: FrameTree, { url, parentId }: PageFrame): PageFrame | undefined =>
  /^(about:|data:|$)/.test(url) ? tree.get(parentId ?? "") : undefined

/** By which a document is judged that nobody but the page around it can have made. */
export const shownAddress = (tree: FrameTree, frame: PageFrame): string => {
  const parent = around(tree, frame)
  return parent ? shownAddress(tree, parent) : frame.url.replace(/^blob:/, "")
}

/**
 * By which a document is judged. One without an address of its own belongs to whoever led the frame there, which may be the site
 * that was framed there before, or opened the window. Its origin tells that; where the origin is nobody's, nobody knows, and this is
 * no site's.
 */
export const addressOfMaker = async (
  tree: FrameTree,
  frame: PageFrame,
  originIn: (frame: PageFrame) => Promise<unknown>,
): Promise<string> => {
  if (/^https?:/.test(frame.url)) return frame.url
  const parent = around(tree, frame)
  const address = parent ? await addressOfMaker(tree, parent, originIn) : shownAddress(tree, frame)
  // Only the page around it can write that.
  if (parent && /^(about:srcdoc|$)/.test(frame.url)) return address
  const origin = String(await originIn(frame))
  if (URL.parse(address)?.origin === origin) return address
  return isSite(origin) ? `${origin}/` : ""
}
