/*
 * Checks commandGroups against a fixed place with one open tab and a memory with two site
 * addresses: which labels a query finds and in what order, and which address a site command opens.
 */
import { TabId } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { commandGroups } from "./command-list.ts"

const place = {
  profile: "default",
  scope: "",
  tab: "t",
  url: "https://quai.example/menu",
  tabs: [{ id: TabId.make("t"), title: "Écran d’accueil", url: "https://quai.example/menu", asleep: false }],
}
/**
 * The scope is empty, so the key ends right after the dot that follows the profile; the field
 * names below add their own dot.
 */
const key = "ferrune.sites.default."
const memory = { [`${key}.production`]: "https://quai.example", [`${key}.staging`]: "https://test.quai.example" }

const entries = (query: string) =>
  commandGroups(query, { place, memory, known: undefined }).flatMap((group) => group.entries)
const labels = (query: string) => entries(query).map(({ label }) => label)

// The cases cover upper case, missing accents, filler words such as "voir" and "le" that don't
// count, and a workspace name taken out of a sentence.
test.each([
  ["TRAD", ["Traduire un extrait", "Rechercher · TRAD"]],
  ["ecran", ["Zint · trois écrans", "Écran d’accueil", "Rechercher · ecran"]],
  ["voir le tva", ["TVA, marge et ROI", "Rechercher · voir le tva"]],
  ["ouvrir le site Mistral", ["Espace · le Mistral", "Rechercher · ouvrir le site Mistral"]],
])("%j finds %j", (query, expected) => expect(labels(query)).toEqual(expected))

test("a command's whole name puts it first, and no query shows the first groups alone", () => {
  expect(labels("client")[0]).toBe("Client")
  expect(labels("client").length).toBeGreaterThan(4)
  // A lone blank counts as no query. Nothing is pinned in this memory, so the pinned group is
  // missing.
  expect(commandGroups(" ", { place, memory, known: undefined }).map(({ title }) => title)).toEqual(["", "Outils"])
})

test("the client's other site opens at the same page", () => {
  // The /menu path of the current page has to survive the change of host.
  expect(entries("Préproduction")[0]?.deed).toEqual({ _tag: "Open", url: "https://test.quai.example/menu" })
})
