/*
 * Checks the week from the answer's text to the page's state, without drawing anything. The demo
 * week serves as the valid base, and the refused answers are made by changing it in one place.
 * Refreshes are tried with hand-made responses passed as the asking function, so no network is
 * involved. The last test plays messages through `update` to check which answers still count.
 */
import { afterEach, expect, test, vi } from "vitest"
import { weekOfAnswer } from "./check-week.ts"
import { DEMO_WEEK, demoAnswer } from "./demo-week.ts"
import { type Message, type Model, start, update } from "./page.ts"
import { refreshedBy } from "./refresh.ts"
import { placeOf, routeOfRoom, TASKS, UNREAD } from "./routes.ts"
import { FILTERS, filteredWeek, formatCount, weekSummary } from "./week.ts"

// Runs after a failed test too, so the faked clock of one can't stop the timers of the next.
afterEach(() => void vi.useRealTimers())

test("each filter says what is left of the week", () => {
  expect(FILTERS.map((filter) => weekSummary(filteredWeek(DEMO_WEEK, filter)))).toEqual([
    "4 tâches à rendre cette semaine, dont 1 en retard · 7 messages non lus",
    "4 tâches à rendre cette semaine, dont 1 en retard",
    "7 messages non lus",
    "Aucune tâche à rendre cette semaine · aucun message non lu",
  ])
  // Covers rounding up at a half, no grouping below a thousand, two groups, and a value that isn't
  // a number.
  expect([1234.5, 999, 1234567, Number.NaN].map(formatCount)).toEqual(["1 235", "999", "1 234 567", "-"])
})

test("a route leads only to what the shown week has", () => {
  const [room] = DEMO_WEEK.unread.rooms
  if (room === undefined) throw new Error("The demo has no rooms")
  // This filter removes the tasks, so their route leads nowhere, while the unread list and its
  // rooms remain.
  const messages = filteredWeek(DEMO_WEEK, "Messages")
  expect([TASKS, UNREAD, routeOfRoom(room), ""].map((route) => placeOf(route, messages)?._tag)).toEqual([
    undefined,
    "Unread",
    "Room",
    undefined,
  ])
})

const { tasks, unread } = DEMO_WEEK
const [task] = tasks.rows
/**
 * One more than the longest list allowed. The identifiers all differ, so only the length can be
 * what is refused.
 */
const many = Array.from({ length: 51 }, (_, at) => ({ ...task, id: `${at}` }))

// The message identifies the rule that was broken: a total of 3 with 4 rows, 2 late out of 1, a
// title of 241 characters where 240 are allowed.
test.each<[string, unknown]>([
  ["Inconsistent totals", { tasks: { ...tasks, count: 3 } }],
  ["Invalid count", { tasks: { count: 1, late: 2, rows: [] } }],
  ["Invalid list", { tasks: { count: 60, late: 0, rows: many } }],
  ["Invalid deadline", { tasks: { ...tasks, rows: [{ ...task, late: "no" }] } }],
  ["Invalid identifier", { unread: { ...unread, rooms: [unread.rooms[0], unread.rooms[0]] } }],
  ["Invalid identifier", { unread: { ...unread, rooms: [{ ...unread.rooms[0], id: " " }] } }],
  ["Invalid text", { unread: { ...unread, rooms: [{ ...unread.rooms[0], title: "a".repeat(241) }] } }],
])("an answer is refused: %s", (message, week) => {
  expect(() => weekOfAnswer(JSON.stringify({ schema: 1, week }))).toThrow(message)
})

/**
 * The same text as the constant in the refresh module, which doesn't export it; change both
 * together.
 */
const UNAVAILABLE = "Serveur de démo indisponible"

// A status of 403 or 500 is answered without an exception. The other three have a good status and
// fail only when their text is read, which also logs the warning silenced below.
test.each<[string, string, () => Response]>([
  ["a refusal", "Accès refusé", () => new Response(null, { status: 403 })],
  ["a fault", UNAVAILABLE, () => new Response(null, { status: 500 })],
  ["another schema", UNAVAILABLE, () => Response.json({ schema: 2, week: DEMO_WEEK })],
  ["no JSON", UNAVAILABLE, () => new Response("<html>")],
  ["too much", UNAVAILABLE, () => new Response(" ".repeat(64_001))],
])("a refresh that gets %s leaves no week", async (_, status, answer) => {
  vi.spyOn(console, "warn").mockReturnValue()
  expect(await refreshedBy(answer)).toEqual({ week: {}, status })
})

test("a refresh gives up after six seconds", async () => {
  vi.useFakeTimers()
  vi.spyOn(console, "warn").mockReturnValue()
  // This promise never settles, so only the time limit can end the refresh.
  const refreshed = refreshedBy(() => new Promise(() => {}))
  await vi.advanceTimersByTimeAsync(6000)
  expect(await refreshed).toEqual({ week: {}, status: UNAVAILABLE })
})

test("an answer replaces the week unless the demo was reset or refreshed meanwhile", async () => {
  const after = (model: Model, message: Message) => update(model, message)[0]
  // Filter and route are set to something else first, to show that a refresh puts both back.
  const loading = after({ ...start, filter: "Messages", route: UNREAD }, { _tag: "ClickedRefresh" })
  expect(loading).toMatchObject({ week: {}, filter: "Tout", route: "", status: "Chargement…" })
  const refreshed: Message = { _tag: "Refreshed", number: loading.changes, answer: await refreshedBy(demoAnswer) }
  expect(after(loading, refreshed)).toMatchObject({ status: "Démo synchronisée", week: { unread: { count: 9 } } })
  const reset = after(loading, { _tag: "ClickedReset" })
  // The answer carries 1 and the reset has raised the counter to 2, so the very same model comes
  // back.
  expect(after(reset, refreshed)).toBe(reset)
  expect(reset).toMatchObject({ week: DEMO_WEEK, status: "Exemple hors ligne" })
})
