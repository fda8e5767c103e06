import type { MessageBox } from "@ferrune/engine"
import { Effect } from "effect"
import { expect, test } from "vitest"
import { commandLineToolOf } from "./in-browser.ts"

const told = async (isPackaged: boolean, platform: string): Promise<MessageBox | undefined> => {
  const boxes: Array<MessageBox> = []
  const desktop = {
    isPackaged,
    resourcesPath: "/Volumes/Vesk",
  }
  const window = { ask: (box: MessageBox) => Effect.sync(() => boxes.push(box)) }
  const running: Array<Promise<unknown>> = []
  // Keeps the promise of the forked work, so that told can wait for it before it looks at the
  // boxes.
  const runFork = (work: Effect.Effect<unknown>) => running.push(Effect.runPromise(work))
  commandLineToolOf({ desktop, runFork, window } as never, platform).actions.InstallCommandLineTool()
  await Promise.all(running)
  return boxes[0]
}

test.each([
  [false, "darwin", "The vesk command comes with the installed app", "README.md"],
  [true, "linux", "The vesk command comes with Ferrune", "It is at /Volumes/Vesk/vesk. Add its folder to your PATH"],
  [true, "darwin", "The vesk command line tool was not installed", "Move Vesk to Applications first."],
])(
  "a user who asks for the command hears where it is (packaged: %s, on %s)",
  async (isPackaged, platform, message, part) => {
    expect(await told(isPackaged, platform)).toMatchObject({ message, detail: expect.stringContaining(part) })
  },
)
