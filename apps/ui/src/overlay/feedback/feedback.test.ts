/*
 * Checks when the feedback sheet sends a report, when it forgets what was typed, and what it says
 * will go along. The browser's side is played by `showing`, which brings in a state with the sheet
 * idle, sending or failed.
 */
import { expect, test } from "vitest"
import { someState } from "../../../../../packages/protocol/src/testing.ts"
import { sendCommand } from "../../bridge/index.ts"
import { after, changed, ran } from "../layer/testing.ts"
import { diagnosticsLine } from "./feedback.tsx"
import { Feedback } from "./index.ts"

const showing = (sending: boolean, failed = false) =>
  changed(someState({ overlay: { _tag: "Feedback", sending, failed } }))
const typed = (value: string) => ({ _tag: "TypedTitle", value }) as const
const send = { _tag: "PressedSend" } as const

test("a report needs a title, is sent once, and can be sent again after a failure", () => {
  // The title keeps its leading space, as trimming serves only to tell whether there is one. The
  // screenshot is false because it starts on and is toggled once.
  const form = { kind: "Bug", title: " Tabs jump", details: "", screenshot: false, diagnostics: true } as const
  const command = sendCommand({ _tag: "SubmitFeedback", ...form })
  const written = [showing(false), typed(form.title), { _tag: "ToggledScreenshot" }] as const
  expect(ran(Feedback, after(Feedback, showing(false), typed("  ")), send)).toEqual([])
  expect(ran(Feedback, after(Feedback, ...written), send)).toEqual([command])
  expect(ran(Feedback, after(Feedback, ...written, showing(true)), send)).toEqual([])
  expect(ran(Feedback, after(Feedback, ...written, showing(true), showing(false, true)), send)).toEqual([command])
  // Closing the sheet and opening it again must start with an empty form.
  expect(after(Feedback, ...written, changed(someState()), showing(false)).title).toBe("")
})

test("what goes along is said beforehand", () => {
  const extensions = [{ id: "a", origin: "chrome-extension://a", name: "A", version: "1", pinned: false }]
  // The version is matched loosely, so a new one doesn't break the test.
  expect(diagnosticsLine(someState({ extensions, windowButtons: "Windows" }))).toMatch(
    /^Ferrune \S+ · your system · 1 extension · OS and Chromium versions$/,
  )
})
