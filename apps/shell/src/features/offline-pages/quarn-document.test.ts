import { createHash } from "node:crypto"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, expect, test } from "vitest"
import { quarnDocument } from "./quarn-document.ts"

const folder = mkdtempSync(join(tmpdir(), "quarn-"))
afterAll(() => rmSync(folder, { recursive: true }))

const sha256 = (text: string, encoding: "hex" | "base64") => createHash("sha256").update(text).digest(encoding)

/** Serves the tools page, which is `built` by the table and `stored` on the disk. */
const serving = (built: string, stored: string | Uint8Array = built) => {
  writeFileSync(join(folder, "tools.html"), stored)
  return quarnDocument({ folder, digests: { "tools.html": sha256(built, "hex") } })
}

const page = (script: string) => `<body><script>${script}</script></body>`
const request = { url: "ferrune-quarn://tools/", method: "GET" }

test.each([
  ["one script", "go()", "go()"],
  ["other line ends", "a\r\nb\rc\n", "a\nb\nc\n"],
  ["an end tag inside a text", 'write("<script></script>")', 'write("<script></script>")'],
])("a page with %s is served whole, and may run nothing but that script", async (_, script, hashed) => {
  const response = await serving(page(script))(request)
  expect([response.status, await response.text()]).toEqual([200, page(script)])
  const policy = response.headers.get("content-security-policy")?.split("; ")
  expect(policy).toContain(`script-src 'sha256-${sha256(hashed, "base64")}'`)
  expect(policy).toEqual(expect.arrayContaining(["default-src 'none'", "connect-src 'none'", "sandbox allow-scripts"]))
})

test.each([
  ["one byte differs", request, page("go()"), page("go(1)"), 503],
  ["a byte differs that no text can hold", request, page("'\ufffd'"), Buffer.from(page("'\xff'"), "latin1"), 503],
  ["the line ends differ", request, page("a\n"), page("a\r\n"), 503],
  ["there is no script", request, "<body></script><script>", undefined, 503],
  ["the file is missing", { ...request, url: "ferrune-quarn://manage/" }, page(""), undefined, 503],
  ["the final slash is missing", { ...request, url: "ferrune-quarn://tools" }, page(""), undefined, 404],
  ["a query is added", { ...request, url: "ferrune-quarn://tools/?a" }, page(""), undefined, 404],
  ["something is sent to it", { ...request, method: "POST" }, page(""), undefined, 404],
])("a page isn't served when %s", async (_, asked, built, stored, status) => {
  const response = await serving(built, stored)(asked)
  expect([response.status, await response.text()]).toEqual([status, ""])
})
