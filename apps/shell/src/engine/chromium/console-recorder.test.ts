/*
 * Checks the recorder through a fake page whose address and console the tests control. One group
 * covers the masking of a message, the others when a recording starts, empties and ends.
 */
import type { ConsoleLine } from "@ferrune/platform"
import { expect, test } from "vitest"
import { ConsoleRecorder } from "./console-recorder.ts"

/**
 * The recorder reads `page.url` anew at each question, so a test moves the page by assigning to
 * it.
 */
const record = (url = "https://a.test/") => {
  const page = { url }
  let tell: (line: ConsoleLine) => void = () => {}
  const recorder = new ConsoleRecorder(
    () => page.url,
    (listener) => {
      tell = listener
      return () => {
        tell = () => {}
      }
    },
  )
  recorder.ask("start")
  return { page, recorder, say: (text: string) => tell({ level: "info", text, line: 7 }) }
}

// Masking comes before the cut to 500 characters: 492 characters and the 8 of "[e-mail]" just fit,
// while a mask after 500 characters falls away.
test.each([
  ["see https://a.test/x?token=1 now", "see [lien] now"],
  ["from anna.b+c@mail.test to root@localhost", "from [e-mail] to [e-mail]"],
  ["the Authorization : Bearer x, y", "the [masqué]"],
  [`id ${"a1_".repeat(11)}`, "id [masqué]"],
  [`${"word ".repeat(100)}password: x`, "word ".repeat(100)],
  [`${"x ".repeat(246)}anna@mail.test`, `${"x ".repeat(246)}[e-mail]`],
  ["a/".repeat(2_000), "a/".repeat(250)],
])("what a page says in its console is masked: %s", (said, shown) => {
  const { recorder, say } = record()
  say(said)
  expect(recorder.ask("read")).toBe(`info · L7 · ${shown}`)
})

// Of 37 lines the first drops out. Reading at another address ends the recording, so going back
// doesn't revive it.
test("the recording keeps the last 36 lines of one address", () => {
  const { page, recorder, say } = record()
  expect(recorder.ask("read")).toBe("En écoute…")
  for (let at = 1; at <= 37; at++) say(`line ${at}`)
  const lines = recorder.ask("read").split("\n")
  expect([lines.length, lines[0], lines[35]]).toEqual([36, "info · L7 · line 2", "info · L7 · line 37"])

  recorder.navigate("https://a.test/")
  expect(recorder.ask("read")).toBe("En écoute…")
  page.url = "https://b.test/"
  expect(recorder.ask("read")).toBe("")
  say("unheard")
  page.url = "https://a.test/"
  expect(recorder.ask("read")).toBe("")
})

test("a page without an address records nothing", () => {
  expect(record("").recorder.ask("read")).toBe("")
})
