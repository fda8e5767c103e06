import type { NativePage, PageFrame } from "@ferrune/platform"
import { FILE_ADDRESS } from "../file-address.ts"
import type { WholePartition } from "./whole-partition.ts"

type Places = Pick<WholePartition, "tabs" | "worlds">
export type FrameDetails = ReturnType<typeof describeFrame>

/** As `webNavigation` tells of it. */
export const describeFrame = ({ tabs, worlds }: Places, page: NativePage, frame: PageFrame) => {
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
    url: frameId === 0 ? page.url : frame.url,
  }
}

export const describeFrames = (places: Places, page: NativePage): ReadonlyArray<FrameDetails> =>
  page.frames.filter(({ url }) => !FILE_ADDRESS.test(url)).map((frame) => describeFrame(places, page, frame))
