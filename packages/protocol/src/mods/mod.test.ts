import { Result } from "effect"
import { expect, test } from "vitest"
import { type ModManifest, ONE_PASSWORD_MOD, parseMod } from "./mod.ts"
import { modLink, modProblem } from "./mod-problem.ts"
import { hasModSurface, type ModView, modCommand, modProviderAction } from "./mod-state.ts"

const base: ModManifest = { manifestVersion: 1, id: "weather", name: "Weather" }
const mod = (over: Partial<ModManifest>): ModManifest => ({ ...base, ...over })
const accepted = (manifest: unknown) => Result.isSuccess(parseMod(JSON.stringify(manifest)))

test("a manifest is decoded only when every record in it is closed and every field within its limits", () => {
  const rows = [{ text: "{hits.0.title}" }]
  expect(accepted(mod({ id: "a".repeat(64), sidebar: { rows } }))).toBe(true)
  const refused = [
    { ...base, extra: 1 },
    { ...base, sidebar: { rows: [{ text: "a", colour: "red" }] } },
    { ...base, id: "a".repeat(65) },
    { ...base, id: "1st" },
    { ...base, name: "Weather " },
    { ...base, name: "Wea\tther" },
    { ...base, name: "Wea\u202ether" },
    { ...base, sidebar: { rows: [] } },
    { ...base, sidebar: { source: { url: "https://example.com", minutes: 4 } } },
  ]
  expect(refused.filter(accepted)).toEqual([])
  expect(Result.isFailure(parseMod("{"))).toBe(true)
})

test("mod links lead to named hosts over plain HTTPS only", () => {
  const allowed = ["https://example.com", "HTTPS://a.b-c.Example.com/x?y#z", "https://example.com?q={a}"]
  const refused = [
    "http://example.com",
    "https://example.com:8443/",
    "https://user@example.com/",
    "https://localhost/",
    "https://127.0.0.1/",
    "https://-a.example.com/",
    "https://\u212aexample.com/",
    "https://example.com/a b",
    "https://example.com/\\evil.com",
    "https://example.com/\u200b",
    "https://example.com/\n",
    `https://example.com/${"a".repeat(2048)}`,
  ]
  expect(allowed.filter((link) => modLink(link) !== link)).toEqual([])
  expect(refused.filter((link) => modLink(link) !== null)).toEqual([])
})

const PROVIDER = "Use the built-in 1Password mod without custom links, feeds or scripts."
const ui = { source: "draw()" }
const feed = { url: "https://api.example.com/news.json", minutes: 30 }
const rows = [{ text: "{title}" }]
const command = { id: "open", title: "Open", height: 60 }
const links = [{ title: "Home", url: "https://example.com" }]

test.each<[string | null, Partial<ModManifest>]>([
  [null, ONE_PASSWORD_MOD],
  [PROVIDER, { ...ONE_PASSWORD_MOD, name: "1password" }],
  [PROVIDER, { ...ONE_PASSWORD_MOD, commands: links }],
  [PROVIDER, { name: "1PASSWORD", commands: links }],
  ["Add a sidebar, commands or content.", {}],
  ["Add the UI bundle.", { ui: { source: "  " } }],
  ["Choose a surface for the mod.", { ui }],
  [
    "Use one UI bundle per mod.",
    { ui: { ...ui, newTab: { height: 60 } }, sidebar: { widget: { height: 60, source: "x" } } },
  ],
  ["Use a unique ID for each command.", { ui: { ...ui, commands: [command, command] } }],
  ["Use a site like example.com without www.", { content: { host: "www.example.com", css: "a{}" } }],
  ["Use a site like example.com without www.", { content: { host: "Example.com", css: "a{}" } }],
  ["Use a site like example.com without www.", { content: { host: "co.uk", css: "a{}" } }],
  ["Add CSS or JavaScript for the site.", { content: { host: "example.com", css: " " } }],
  ["Commands need HTTPS links.", { commands: [{ title: "Home", url: "http://example.com" }] }],
  ["Add sidebar rows or a widget.", { sidebar: { position: "belowPins" } }],
  ["Add sidebar rows or a widget.", { sidebar: { source: feed } }],
  [null, { ui: { ...ui, sidebar: { height: 60 } }, sidebar: { position: "belowPins" } }],
  ["Add widget code.", { sidebar: { widget: { height: 60, source: " " } } }],
  [
    "Choose the feed fields to pass to the widget using rows.",
    { sidebar: { source: feed, widget: { height: 60, source: "x" } } },
  ],
  [
    "Use a public HTTPS feed without credentials.",
    { sidebar: { rows, source: { ...feed, url: "https://example.com:8443/" } } },
  ],
  [
    "Use a public DNS name on the default HTTPS port.",
    { sidebar: { rows, source: { ...feed, url: "https://printer.LOCAL/x" } } },
  ],
  [
    "Use a public DNS name on the default HTTPS port.",
    { sidebar: { rows, source: { ...feed, url: "https://example.com/#a" } } },
  ],
  ["Sidebar rows need text.", { sidebar: { rows: [{ text: " " }] } }],
  [null, { sidebar: { source: feed, rows: [{ text: "a", url: "{hits.0.url}" }] } }],
  ["Use an HTTPS link or a single feed field.", { sidebar: { rows: [{ text: "a", url: "{hits.0.url}" }] } }],
  ["Use an HTTPS link or a single feed field.", { sidebar: { source: feed, rows: [{ text: "a", url: "{a}{b}" }] } }],
])("the first problem is %j for %j", (problem, over) => {
  expect(modProblem(mod(over))).toBe(problem)
})

test("a mod offers a command while it is enabled and its commands are not hidden", () => {
  const manifest = mod({ ui: { ...ui, commands: [command] } })
  expect(hasModSurface(manifest, "commands")).toBe(true)
  expect(hasModSurface(mod({ commands: links }), "commands")).toBe(true)
  expect(hasModSurface(manifest, "sidebar")).toBe(false)
  expect(modCommand({ manifest, enabled: true, hidden: ["sidebar"] }, "open")).toEqual(command)
  expect(modCommand({ manifest, enabled: true, hidden: ["commands"] }, "open")).toBeUndefined()
  expect(modCommand({ manifest, enabled: false }, "open")).toBeUndefined()
})

test("the provider row opens, installs or only tells, by the state of the extension", () => {
  const view: ModView = { manifest: ONE_PASSWORD_MOD, enabled: true, rows: [], status: "Ready" }
  expect(modProviderAction({ ...view, providerState: "Installed" })).toEqual({
    title: "Open 1Password",
    action: "Open",
  })
  expect(modProviderAction({ ...view, providerState: "Failed" })?.action).toBe("Install")
  expect(modProviderAction({ ...view, providerState: "Installing" })).toEqual({ title: "Installing 1Password…" })
  expect(modProviderAction({ ...view, enabled: false, providerState: "Installed" })).toBeUndefined()
  expect(modProviderAction({ ...view, manifest: base })).toBeUndefined()
})
