import type { FrameTree, PageFrame } from "@ferrune/platform"

/** By which a document is judged. One without an address of its own belongs to the page that made it. */
export const shownAddress = (tree: FrameTree, { url, parentId }: PageFrame): string => {
  const parent = tree.get(parentId ?? "")
  return /^(about:|data:|$)/.test(url) && parent ? shownAddress(tree, parent) : url.replace(/^blob:/, "")
}
