/*
 * Exercises packages on a real temporary folder, from unpacking and settling to removal and
 * tidying, and then the reading of a store's answer. The packages are signed on the spot by a
 * `Publisher`, whose id the tests share along with the folder's path. The folder is deleted after
 * each test, and `unpackInto` makes it again.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, expect, test } from "vitest"
import { idOfKey } from "../extension/manifest/identity.ts"
import { installedIn, markRemoved, settle, tidy, unpackInto } from "./installed-files.ts"
import { Publisher } from "./package-fixture.ts"
import { offerIn } from "./store-client.ts"

const folder = mkdtempSync(join(tmpdir(), "ferrune-packages-"))
const publisher = new Publisher()
const { id } = publisher

// `force` keeps this from failing after a test that left no folder at all.
afterEach(() => rmSync(folder, { recursive: true, force: true }))

const manifest = (version: string) => JSON.stringify({ manifest_version: 3, name: "Packed", version })

test("a signed package is unpacked under its version, with the key that its id comes from", async () => {
  const put = (version: string) =>
    unpackInto(folder, id, publisher.pack({ "manifest.json": manifest(version), "a/b.js": version }))
  // As text "1.9" would sort after "1.10", so this pair shows that the parts are compared as
  // numbers.
  for (const version of ["1.9", "1.10"]) await settle(folder, await put(version))
  // Without `settle` this one stays in a folder whose name starts with `unpacking-`, so 1.10 must
  // remain the newest.
  await put("1.11")
  const [newest] = await installedIn(folder)
  expect(newest).toMatchObject({ id, manifest: { name: "Packed", version: "1.10" } })
  expect(idOfKey(Buffer.from(newest?.manifest.key ?? "", "base64"))).toBe(id)
  expect(readFileSync(join(newest?.folder ?? "", "a", "b.js"), "utf8")).toBe("1.10")
})

test("what never was installed to its end is cleared away, and what wasn't removed to its end isn't there", async () => {
  const other = new Publisher()
  // Unpacked but not settled: `tidy` deletes the half, and then the folder named by the id, which
  // is empty by then.
  await unpackInto(folder, other.id, other.pack({ "manifest.json": manifest("1.0") }))
  await settle(folder, await unpackInto(folder, id, publisher.pack({ "manifest.json": manifest("1.0") })))
  await markRemoved(folder, id)
  expect(await installedIn(folder)).toEqual([])
  // `tidy` only names the extension marked as removed. Its files stay, which is why its folder is
  // still listed below.
  expect(await tidy(folder)).toEqual([id])
  expect(readdirSync(folder)).toEqual([id])
})

const whole = { "manifest.json": manifest("1.0") }
/**
 * An archive without a comment ends in a zero byte, so a 1 there is a change, and the signature
 * covers the archive to its last byte.
 */
const changed = (file: Buffer) => Buffer.concat([file.subarray(0, -1), Buffer.from([1])])

test.each([
  ["changed after it was signed", () => changed(publisher.pack(whole)), "Its signature is wrong"],
  ["signed with another key", () => new Publisher().pack(whole), "It is signed for another extension"],
  ["that writes outside its folder", () => publisher.pack({ ...whole, "../../out.js": "" }), "outside its own folder"],
  ["for older browsers", () => publisher.pack({ "manifest.json": '{ "manifest_version": 2 }' }), "older browsers"],
  ["that is none", () => Buffer.from("<html>Not found</html>"), "is no extension"],
])("a package %s leaves no file", async (_, make, message) => {
  await expect(unpackInto(folder, id, make())).rejects.toThrow(message)
  // A package that `readPackage` refuses fails before any folder is made, so the folder may not
  // exist here.
  expect(existsSync(folder) ? readdirSync(folder) : []).toEqual([])
  expect(existsSync(join(folder, "..", "out.js"))).toBe(false)
})

test("the store's answer offers a newer version of the right extension, or nothing", () => {
  // It comes first and has a higher version, so an answer read without regard to the id would give
  // 9.
  const other = `<app appid="${"a".repeat(32)}"><updatecheck codebase="https://store/other" version="9" status="ok"/></app>`
  const answer = (check: string) =>
    `<gupdate>${other}<app appid='${id}' status="ok"><updatecheck ${check}/></app></gupdate>`
  expect(offerIn(answer('codebase="https://store/x?a=1&amp;b=2" status="ok" version="2.0"'), id)).toEqual({
    url: "https://store/x?a=1&b=2",
    version: "2.0",
  })
  expect(offerIn(answer('status="noupdate"'), id)).toBeUndefined()
})
