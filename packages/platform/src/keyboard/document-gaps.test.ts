/*
 * Checks the order of input commands when a gap ends, first with the old document still there and
 * then with a new one. Plain emitters take the place of the session, the tree and the host.
 */
import { EventEmitter } from "node:events"
import { expect, test } from "vitest"
import type { ControlledFrame } from "../page/frames/controlled-frame.ts"
import type { PageFrame } from "../page/frames/frame-tree.ts"
import { DocumentGaps } from "./document-gaps.ts"

test("a document that stays is warned before it takes keys again, as it may have missed a shortcut", async () => {
  const sent: Array<string> = []
  const session = Object.assign(new EventEmitter(), {
    send: async (method: string, { ignore }: { ignore?: boolean }) => {
      // Of the input commands, only the one that switches input off or on carries "ignore"; one
      // without it counts as the warning.
      if (method.startsWith("Input.")) sent.push(ignore === undefined ? "warns" : ignore ? "ignores" : "takes")
    },
  })
  const main = { id: "main" } as PageFrame
  const tree = Object.assign(new EventEmitter(), { main, all: [main], get: () => main })
  const host = Object.assign(new EventEmitter(), { session })
  const gaps = new DocumentGaps(() => true)
  gaps.watch({ session, tree, host } as unknown as ControlledFrame)

  await gaps.answered("main")
  gaps.keepsDocument("main")
  await gaps.ended
  expect(sent).toEqual(["ignores", "takes", "warns"])

  await gaps.answered("main")
  // Marks the gap as committed, so closing it gives input back without a warning.
  tree.emit("navigated", { frame: main })
  gaps.keepsDocument("main")
  await gaps.ended
  expect(sent.slice(3)).toEqual(["ignores", "takes"])
})
