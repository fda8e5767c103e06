import { expect, test } from "vitest"
import { keptAddress, resolveInput } from "./address.ts"
import { keptSearchEngine, type SearchEngine, sameSearchEngine } from "./search-engines.ts"

const engine: SearchEngine = { _tag: "Custom", template: "https://find.example/?q=%s&again=%s" }
const searched = (text: string) => {
  const query = encodeURIComponent(text)
  return `https://find.example/?q=${query}&again=${query}`
}

test.each([
  ["   ", "about:blank"],
  ["https://Example.org/A", "https://Example.org/A"],
  ["\u0001https://example.org/a\nb", "https://example.org/ab"],
  ["view-source:https://example.org", "view-source:https://example.org"],
  ["data:,hello", "data:,hello"],
  ["data:IMAGE/PNG;base64,AAAA", "data:IMAGE/PNG;base64,AAAA"],
  ["example.org", "https://example.org"],
  ["3.14", "https://3.14"],
  ["localhost:8080", "http://localhost:8080"],
  ["127.0.0.1:80/a", "http://127.0.0.1:80/a"],
  ["localhost.example", "http://localhost.example"],
])("%j opens %s", (input, address) => {
  expect(resolveInput(input, engine)).toBe(address)
})

test.each([
  "javascript:alert(1)",
  "\u0000JavaScript:alert(1)",
  "java\tscr\nipt:alert(1)",
  "VBScript:x",
  "data:text/html,<script>",
  "data:Text/HTML;x,hello",
  "data:image/svg+xml,<svg/>",
  "https://example.org/a b",
  "example.org/a b",
  "müller.example",
  "me@example.org",
  "weather",
  "100% & more?",
])("%j is searched for", (input) => {
  expect(resolveInput(input, engine)).toBe(searched(input))
})

test("half an emoji is still searched for", () => {
  expect(resolveInput("cactus \ud83c", engine)).toBe(searched("cactus \ufffd"))
})

test.each([
  "https://%s.example/",
  "https://find.example/",
  "ftp://find.example/%s",
  "https://find.example/a b?q=%s",
  "https://me@find.example/?q=%s",
])("the template %s is neither used nor stored", (template) => {
  const broken: SearchEngine = { _tag: "Custom", template }
  expect(resolveInput("cactus", broken)).toBe("https://www.google.com/search?q=cactus")
  expect(keptSearchEngine(broken)).toBeUndefined()
})

test("a template is stored trimmed and compared as it stands", () => {
  const spaced: SearchEngine = { _tag: "Custom", template: ` ${engine.template} ` }
  expect(keptSearchEngine(spaced)).toEqual(engine)
  expect([sameSearchEngine(spaced, engine), sameSearchEngine(engine, { ...engine })]).toEqual([false, true])
})

const long = "x".repeat(200_000)

test.each([
  ["https://ann:secret@a.example/b?c=@#d", "https://a.example/b?c=@#d"],
  ["https://a.example/@ann", "https://a.example/@ann"],
  [`https://a.example/b?c#${long}`, "https://a.example/b?c"],
  [`https://a.example/b?${long}#c`, "https://a.example/b"],
  [`https://ann:secret@a.example/${long}`, "https://a.example/"],
  [`https://a.example/#${"x".repeat(50_000)}`, `https://a.example/#${"x".repeat(50_000)}`],
])("%.40s is kept without passwords, as far as anyone needs it", (address, kept) => {
  expect(keptAddress(address)).toBe(kept)
})
