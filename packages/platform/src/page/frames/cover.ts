import { setTimeout } from "node:timers/promises"
import type { DevTools, DevToolsSession } from "../../devtools.ts"
import { unlessGone } from "../../unless-gone.ts"
import { coverScript } from "../scripts/page-scripts.ts"
import type { ControlledFrame } from "./controlled-frame.ts"
import { FrameTree } from "./frame-tree.ts"

const FIRST_PAUSE_MS = 20
const LONGEST_PAUSE_MS = 1_000

/** A session with the extension's page that lies above the frame; nothing before that has loaded. */
export const attachToCover = async (
  devtools: DevTools,
  { host, name }: ControlledFrame,
): Promise<DevToolsSession | undefined> => {
  const objectId = await host.reach("pages.coverOf", { frame: name })
  if (objectId === undefined) return undefined
  const { node } = await host.session.send("DOM.describeNode", { objectId })
  void unlessGone(host.session.send("Runtime.releaseObject", { objectId }))
  return node.frameId === undefined ? undefined : unlessGone(devtools.attach(node.frameId))
}

/** The documents of what lies above the frame, for as long as `isCovered` says that something does. */
export const openCover = async (
  devtools: DevTools,
  frame: ControlledFrame,
  isCovered: () => boolean,
): Promise<FrameTree | undefined> => {
  for (let pause = FIRST_PAUSE_MS; isCovered(); pause = Math.min(2 * pause, LONGEST_PAUSE_MS)) {
    const session = await attachToCover(devtools, frame)
    if (session === undefined) {
      await setTimeout(pause)
      continue
    }
    const { frameTree } = await session.send("Page.getFrameTree")
    return new FrameTree(devtools, session, frameTree.frame.id, [coverScript()])
  }
  return undefined
}
