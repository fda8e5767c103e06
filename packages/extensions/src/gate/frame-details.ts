/*
 * Describes one frame by ids that extensions know, with -1 as the parent of a frame that has none
 * in the tree.
 */
import type { NativePage, PageFrame } from "@ferrune/platform"
import type { WholePartition } from "./whole-partition.ts"

/** As `webNavigation` tells of it. */
export const describeFrame = (
  { tabs, worlds }: Pick<WholePartition, "tabs" | "worlds">,
  page: NativePage,
  frame: PageFrame,
) => {
  // Zero marks the outermost frame, which decides both the type and the address: that frame
  // reports the page's address, others their own.
  const frameId = worlds.frameIdOf(page, frame)
  const parent = page.frame?.tree.get(frame.parentId ?? "")
  return {
    tabId: tabs.idOf(page),
    frameId,
    parentFrameId: parent ? worlds.frameIdOf(page, parent) : -1,
    frameType: frameId === 0 ? "outermost_frame" : "sub_frame",
    documentId: frame.document.id,
    documentLifecycle: "active",
    processId: -1,
    url: frameId === 0 ? page.here : frame.url,
  }
}
