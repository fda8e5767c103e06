/*
 * Checks that a picture once shown in the dock is sent again when the browser starts anew, and
 * that an unreadable path or a platform other than macOS answers false. The fake Chromium keeps
 * the callback that makeDockIcon registers, so each start() plays one more launch.
 */
import { readFileSync } from "node:fs"
import { join } from "node:path"
import { expect, test } from "vitest"
import type { DevTools } from "../devtools.ts"
import { makeDockIcon } from "./dock-icon.ts"

const picture = join(import.meta.dirname, "..", "..", "..", "..", "apps", "shell", "src", "dock-icons", "Gold.png")

test("the dock shows the chosen icon, also after Chromium was started again", () => {
  const shown: Array<unknown> = []
  let started = (_: DevTools): void => {}
  const start = () => {
    const send = async (...call: ReadonlyArray<unknown>) => void shown.push(call)
    started({ browser: { send } } as unknown as DevTools)
  }
  const chromium = {
    whenStarted: (tell: typeof started) => {
      started = tell
    },
  }
  const show = makeDockIcon(chromium, "darwin")
  start()
  expect([show(`${picture}.none`), shown]).toEqual([false, []])
  expect(show(picture)).toBe(true)
  start()
  const call = ["Browser.setDockTile", { image: readFileSync(picture, "base64") }]
  // The first call comes from show(picture), the second from the restart alone.
  expect(shown).toEqual([call, call])
  expect(makeDockIcon(chromium, "linux")(picture)).toBe(false)
})
