/*
 * Covers the remembered lists from writing to reading, and the backup file in both directions. The
 * helpers build a workspace whose tabs are all on one site, with memory entries under one fixed
 * key.
 */
import { TabId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { backupText, clientPages, readBackup, rememberedPages } from "./client-pages.ts"

const key = "ferrune.sites.default.abc"
const page = (path: string) => `https://quai.example/${path}`
/**
 * The first path is the shown tab, as its id is `tab-0`; without paths no tab is open.
 */
const place = (...paths: ReadonlyArray<string>) => ({
  profile: "default",
  scope: "abc",
  tab: "tab-0",
  url: page(paths[0] ?? ""),
  tabs: paths.map((path, at) => ({ id: TabId.make(`tab-${at}`), title: path, url: page(path), asleep: false })),
})
const known = { title: "Quai", detail: "quai.example", url: "", group: "" }

test("the shown page leads the remembered ones, and the session before is kept once", () => {
  const memory = {
    [`${key}.open`]: JSON.stringify([page("old")]),
    [`${key}.session`]: JSON.stringify([page("old"), page("menu")]),
  }
  // The login page is left out and "contact?x" loses its query. The session starts with the shown
  // "menu", then takes "old" from memory, skips the second "menu" and ends with "contact".
  // `previous` is the former `open` text, unchanged.
  expect(rememberedPages(memory, place("menu", "login", "contact?x"), known, true)).toEqual({
    [`${key}.previous`]: memory[`${key}.open`],
    [`${key}.open`]: JSON.stringify([page("menu"), page("contact")]),
    [`${key}.session`]: JSON.stringify([page("menu"), page("old"), page("contact")]),
  })
  expect(Object.keys(rememberedPages(memory, place("menu"), known, false))).not.toContain(`${key}.previous`)
  // A pause stops all writing, even that of the former session.
  expect(rememberedPages({ ...memory, [`${key}.pause`]: "1" }, place("menu"), known, true)).toEqual({})
})

test("remembered pages that are no longer the client's are left out, and so is what isn't a list", () => {
  // Of the four entries only the menu stays: a number, an address of another site and a reset page
  // are dropped. The layout is broken JSON and reads as an empty list.
  const memory = { [`${key}.session`]: JSON.stringify([page("menu"), 4, "https://other.example/", page("reset")]) }
  const pages = clientPages({ ...memory, [`${key}.layout`]: "{" }, place(), known)
  expect([pages.remembered("session"), pages.remembered("layout")]).toEqual([[page("menu")], []])
})

test("the fullest copy is a file that is read back", () => {
  // Twenty is the most that a copy may hold, and each path has more than 520 characters.
  const paths = Array.from({ length: 20 }, (_, at) => page("menu/".repeat(104) + at))
  const text = backupText("abc", { production: "https://quai.example", staging: "https://test.quai.example", paths })
  expect(readBackup(text, "abc")?.paths).toEqual(paths)
  expect(Buffer.byteLength(text)).toBeLessThan(32_000)
})

test("only a sound copy of the same workspace is read back", () => {
  const backup = { production: "https://quai.example", staging: "", paths: [page("menu")] }
  expect(readBackup(backupText("abc", backup), "abc")).toEqual(backup)
  // Each text breaks one rule: another scope, a domain without https, staging equal to production,
  // a logout page, 21 paths, JSON that is no object, and text that isn't JSON.
  const refused = [
    backupText("other", backup),
    backupText("abc", { ...backup, production: "http://quai.example" }),
    backupText("abc", { ...backup, staging: backup.production }),
    backupText("abc", { ...backup, paths: [page("logout")] }),
    backupText("abc", { ...backup, paths: Array.from({ length: 21 }, (_, at) => page(`${at}`)) }),
    "null",
    "{",
  ]
  expect(refused.map((text) => readBackup(text, "abc"))).toEqual(refused.map(() => undefined))
})
