/*
 * Checks the cards' labels and the greeting against small variations of one base Day. No rendering
 * is involved, as cardEntries and greeting are plain functions of their arguments.
 */
import { expect, test } from "vitest"
import { cardEntries, type Day, greeting } from "./cards.ts"

/**
 * The base has a scope and a valid sign-in but no directory, so each test names only the facts it
 * is about.
 */
const day: Day = {
  scope: "abc",
  signedIn: true,
  signedOut: false,
  directory: null,
  overview: [],
  ports: [],
  recent: [],
}
/**
 * The given facts are spread last and replace those of the base day.
 */
const labels = (name: Parameters<typeof cardEntries>[0], facts: Partial<Day>) =>
  cardEntries(name, { ...day, ...facts }).map(({ label }) => label)

test("the day follows what the directory knows, and greets by the first name", () => {
  const spaces = ["a", "b", "c", "d"].map((key) => ({ key, name: key.toUpperCase(), host: `${key}.example` }))
  const person = { name: "Claire Morvan", organisation: "Quai", role: "" }
  // Three meetings and four spaces, one more than each card shows, so that the limits are tested
  // too.
  const directory = { person, spaces, tasks: 4, meetings: ["10:30 Café", "14:00 Four", "16:00 Pain"] }
  expect(labels("priority", { directory })).toEqual(["10:30 Café", "14:00 Four", "Tâches du jour · 4"])
  // "d" and "b" follow recent, then "a" comes as the first of the unranked spaces; "c" falls off.
  expect(labels("projects", { directory, recent: ["d", "b"] })).toEqual([
    "Mes espaces",
    "d.example",
    "b.example",
    "a.example",
  ])
  expect(greeting({ ...day, directory })).toBe("Bonjour Claire")
  expect(labels("projects", { directory: "Failed" })).toEqual(["Mes espaces", "Vérifier la connexion"])
})

test("invoices that were only sent need no work, and an unknown count leads on", () => {
  // One row for each case: a known count, an address with status=SENT that must vanish, and a null
  // count.
  const rows = [
    { title: "Factures en retard", url: "/i?status=OVERDUE", count: 2 },
    { title: "Factures envoyées", url: "/i?status=SENT", count: 7 },
    { title: "Demandes", url: "/d", count: null },
  ]
  expect(labels("work", { overview: rows })).toEqual(["Ouvrir le client", "Factures en retard · 2", "Demandes ↗"])
  // Once the sign-in has run out, even the rows that were passed in are ignored.
  expect([labels("priority", { signedOut: true }), labels("work", { signedOut: true, overview: rows })]).toEqual([
    [],
    ["Connexion Manage"],
  ])
  // Without a scope the first entry offers the choice of a space, and the sign-in link joins it
  // because signedIn is false.
  expect(labels("work", { scope: "", signedIn: false })).toEqual(["Sélectionner un espace", "Connexion Manage"])
})
