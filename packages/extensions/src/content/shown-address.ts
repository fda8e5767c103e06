import type { FrameTree, PageFrame } from "@ferrune/platform"
import { isSite } from "../shared/match-pattern.ts"

/** By which a document is judged that nobody but the page around it can have made. */
export const shownAddress = (tree: FrameTree, { url, parentId }: PageFrame): string => {
  const parent = tree.get(parentId ?? "")
  return /^(about:|data:|$)/.test(url) && parent ? shownAddress(tree, parent) : url.replace(/^blob:/, "")
}

/**
 * By which a document is judged. One without an address of its own belongs to whoever led the frame there, which may be the site
 * that was framed there before. Its origin tells that; where the origin is nobody's, nobody knows, and this is empty.
 */
export const addressOfMaker = async (
  tree: FrameTree,
  frame: PageFrame,
  originIn: (frame: PageFrame) => Promise<unknown>,
): Promise<string> => {
  const parent = tree.get(frame.parentId ?? "")
  if (parent === undefined || !/^(about:|data:|$)/.test(frame.url)) return shownAddress(tree, frame)
  const around = await addressOfMaker(tree, parent, originIn)
  // Only the page around it can write that.
  if (/^(about:srcdoc|$)/.test(frame.url)) return around
  const origin = String(await originIn(frame))
  if (URL.parse(around)?.origin === origin) return around
  return isSite(origin) ? `${origin}/` : ""
}
