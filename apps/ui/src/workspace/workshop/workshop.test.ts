/*
 * Pins down how build logs are masked and shortened, which ports count, and how a page watch moves
 * from one digest to the next. The watch is tested through its pure update function, without a
 * timer or an assistant.
 */
import { expect, test } from "vitest"
import { cleanLog, problemsIn, readLog } from "./build-log.ts"
import { isPort } from "./live-preview.tsx"
import { update as watch, watchText } from "./page-watch.tsx"

// Each row is a raw line and its masked form. The fourth builds a run of 32 characters, which is
// masked while the exclamation mark after it stays; the last turns an escape character into a
// space.
test.each([
  ["built\ttoken=abc and more\nnext", "built\t[masqué]\nnext"],
  ["see https://quai.example/x?y now", "see [lien] now"],
  ["Authorization : Bearer abc", "[masqué]"],
  [`key ${"a1-_".repeat(8)}!`, "key [masqué]!"],
  ["\u001b[31merror", " [31merror"],
])("the log line %j is passed on as %j", (line, clean) => expect(cleanLog(line)).toBe(clean))

test("a long log begins at a whole line, so that no half of a secret stays", async () => {
  // The first line has over 16,000 characters. A cut inside it would leave a piece without its
  // "token=" to mark it as secret, so the whole line must go.
  const log = `token=${"s ecret ".repeat(2000)}\nfailed: no such file\ndone`
  const read = await readLog(new Blob([log]))
  expect(read).toBe("failed: no such file\ndone")
  expect(problemsIn(read)).toBe("1 lignes à examiner · failed: no such file")
})

test("ports below 1024 or beyond the last one are none", () => {
  // One port is too low, one lies above 65535, and one is a number in exponent form.
  expect(["80", "70000", "1e30", "18771"].filter(isPort)).toEqual(["18771"])
})

test("a watch tells that the text changed, and keeps telling it", () => {
  const place = { profile: "default", scope: "", tab: "t", url: "https://quai.example/", tabs: [] }
  const texts: Array<string> = []
  let model: Parameters<typeof watch>[0] = {
    found: "",
    missing: false,
    digest: undefined,
    changed: false,
    checking: false,
  }
  // Covers first digest, no change, change, unreadable page and return. The last "b" equals the
  // digest kept through the gap, so the text about the change comes back.
  for (const value of ["a", "a", "b", undefined, "b"]) {
    // Spreading undefined adds nothing, so the failed reply has no value at all.
    const reply = { id: "", ok: value !== undefined, message: "", ...(value && { value }) }
    ;[model] = watch(model, { _tag: "GotDigest", reply, at: "09:00" }, { place })
    texts.push(watchText(model))
  }
  const [first, changed] = ["Veille locale · quai.example", "Texte modifié · 09:00"]
  expect(texts).toEqual([first, first, changed, "Veille suspendue · page indisponible.", changed])
  expect(model.changed).toBe(true)
})
