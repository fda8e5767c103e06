/*
 * Pins down what becomes of a manifest's text: its match patterns, shown name, checked members and
 * icons, and the script tag put into pages. The helpers keep it all in memory. A table of texts
 * takes the place of the locale files, and manifests are stringified so that they pass through the
 * same parser and checks as a real one.
 */
import { expect, test } from "vitest"
import { manifestIcon } from "../../files/icon-file.ts"
import { PatternSet } from "../../shared/match-pattern.ts"
import { manifestName } from "./display-name.ts"
import { readManifest } from "./manifest.ts"
import { withScript } from "./prepared-copy.ts"

test.each([
  ["<all_urls>", ["http://a.com/", "file:///a"], ["chrome-extension://a/"]],
  [
    "*://*.example.com/*",
    ["https://example.com/a?b", "http://a.b.example.com:8080/"],
    ["https://badexample.com/", "ftp://example.com/"],
  ],
  [
    "https://example.com:8080/a*",
    ["https://example.com:8080/abc#d"],
    ["https://example.com/abc", "https://example.com:8080/b"],
  ],
  ["http://127.0.0.1/*", ["http://127.0.0.1:3000/"], ["http://127.0.0.2/"]],
  ["https://exa(mple.com/*", [], ["https://example.com/"]],
  ["nonsense", [], ["https://nonsense/"]],
])("%s matches the right addresses", (pattern, inside, outside) => {
  // Filtering keeps the order, so one comparison shows both that the inner addresses match and
  // that the outer ones don't. A pattern that can't be read matches nothing and doesn't throw.
  const patterns = new PatternSet([pattern])
  expect([...inside, ...outside].filter((url) => patterns.has(url))).toEqual(inside)
})

const messages: Record<string, string> = {
  en_GB: '{ "other": { "message": "Other" } }',
  en: '{ "APPNAME": { "message": "Colour" } }',
  fr: '{ "appName": { "message": "Couleur" } }',
  de: "{ damaged",
}
const name = (manifest: object, locale = "en-GB") => manifestName(manifest, locale, (wanted) => messages[wanted])

test("a name comes from the nearest locale that has it, or stands as it was written", () => {
  const manifest = { name: "__MSG_appName__", default_locale: "fr" }
  // For en-GB the order is en_GB, en, fr: the first lacks the key, the second has it in other
  // letter case. For de-AT, de_AT is absent and de is damaged, so the default fr answers.
  expect([name(manifest), name(manifest, "de-AT"), name({ name: "__MSG_none__" })]).toEqual([
    "Colour",
    "Couleur",
    "__MSG_none__",
  ])
  // Permissions that are no list, a name that shows nothing and a missing name each give null.
  const unnamed = [{ name: "Plain", permissions: {} }, { name: "\u3164\n" }, {}]
  expect([name({ name: "Plain\n\nIt can:" }), ...unnamed.map((one) => name(one))]).toEqual([
    "Plain It can:",
    ...Array(3).fill(null),
  ])
})

test("a manifest is read with its comments, wherever they stand", () => {
  // Strings are matched whole before comments, so the slashes and escaped quotes inside the name
  // survive.
  const text = `\uFEFF// first
  { "manifest_version": 3, /* old:
    "name": "no", */ "name": "// \\"yes\\"", // "version": "1",
    "version": "2" } // last`
  expect(readManifest(text)).toEqual({ manifest_version: 3, name: '// "yes"', version: "2" })
})

/**
 * The given members are spread last, so they could also replace the three that each manifest
 * needs.
 */
const read = (members: object) =>
  readManifest(JSON.stringify({ manifest_version: 3, name: "Any", version: "1", ...members }))
const script = (members: object) => ({ content_scripts: [{ matches: ["https://a.test/*"], js: ["a.js"], ...members }] })

test.each([
  [{ content_scripts: null }, "content_scripts"],
  [{ content_scripts: [null] }, "content_scripts[0]"],
  [script({ matches: [["*://a.test/*"]] }), "content_scripts[0].matches[0]"],
  [script({ matches: "<all_urls>" }), "content_scripts[0].matches"],
  [script({ matches: ["<all_urls>", "HTTP://*/*"] }), "content_scripts[0].matches[1]"],
  [script({ exclude_globs: [7] }), "content_scripts[0].exclude_globs[0]"],
  [script({ all_frames: "false" }), "content_scripts[0].all_frames"],
  [{ host_permissions: [["https://a.test/*"]] }, "host_permissions[0]"],
  [{ permissions: { tabs: true } }, "permissions"],
  [{ icons: { 16: null } }, 'icons["16"]'],
  [{ action: { default_title: 7 } }, "action.default_title"],
  [{ action: { default_popup: "chrome-extension://other/page.html" } }, "action.default_popup"],
  [{ background: { service_worker: "../other/worker.js" } }, "background.service_worker"],
])("%j is refused as Chromium refuses it", (members, place) => {
  expect(() => read(members)).toThrow(`Invalid value for '${place}'.`)
})

test("sites stand in a manifest in their plain form, and those that Chromium can't read are none", () => {
  const sites = {
    "https://A.test/*": "https://a.test/*",
    "https://%62%61nk.test/*": "https://bank.test/*",
    "https://*.b\u00fccher.test:8080/*": "https://*.xn--bcher-kva.test:8080/*",
    "https://0x7f.1/*": "https://127.0.0.1/*",
    "*://*:*/*": "*://*/*",
    "http://[::1]:80/*": "http://[::1]:80/*",
    "<all_urls>": "<all_urls>",
  }
  const unread = ["HTTPS://*/*", "*://*:443/*", "https://*./*", "https://a@b.test/*", "*://*.*/*", "https://*"]
  const written = [...Object.keys(sites), ...unread]
  const plain = Object.values(sites)
  // Unreadable sites drop out of permissions and hosts, but in a content script's matches they
  // would throw, so that gets only plain ones. "Tabs" names no host and stays as written.
  const manifest = read({ permissions: ["Tabs", ...written], host_permissions: written, ...script({ matches: plain }) })
  expect(manifest).toMatchObject({
    permissions: ["Tabs", ...plain],
    host_permissions: plain,
    ...script({ matches: plain }),
  })
  // Reading the result again must change nothing.
  expect(readManifest(JSON.stringify(manifest))).toEqual(manifest)
})

test("an icon is large enough if there is one", () => {
  const icons = { "128": "large.png", "16": "/small.png", any: "other.png" }
  // Size 32 takes the 128 icon, the next one large enough; 256 falls back to the largest there is.
  expect([16, 32, 256].map((size) => manifestIcon({ icons }, size))).toEqual(["small.png", "large.png", "large.png"])
  expect(manifestIcon({ action: { default_icon: "//one.png" } }, 32)).toBe("one.png")
  // A malformed action gives no icon, even beside usable icons.
  expect([{}, { icons: { "16": 1 } }, { icons, action: "x" }].map((manifest) => manifestIcon(manifest, 16))).toEqual([
    null,
    null,
    null,
  ])
})

test("our script comes before a page's own and after what decides how it is read", () => {
  const tag = '<script src="/ferrune-api.js"></script>'
  expect(withScript("<!doctype html><html><head lang=x><script>")).toBe(
    `<!doctype html><html><head lang=x>${tag}<script>`,
  )
  expect(withScript("<!DOCTYPE html><p>")).toBe(`<!DOCTYPE html>${tag}<p>`)
  // The tag name must end after "head", so a header isn't taken for one.
  expect(withScript("<header>")).toBe(`${tag}<header>`)
  // Without any closing bracket, a plain search would scan from each of the 500,000 openings to
  // the end, which takes quadratic time.
  const cutOff = "<head ".repeat(500_000)
  expect(withScript(cutOff)).toBe(tag + cutOff)
})
