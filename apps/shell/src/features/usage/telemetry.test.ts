/*
 * Runs the real telemetry against a local HTTP server and looks at what arrives there. `startRun`
 * stands for one browser run: it takes the saved state, collects the work given to `holdQuit`, and
 * `quit` does that work and returns what was saved last. Passing that result to another `startRun`
 * plays a restart. The server's `posts` are shared by all tests and emptied before each, so runs
 * within one test add up.
 */
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { Effect, Exit, Scope } from "effect"
import { TestClock } from "effect/testing"
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { type SavedTelemetry, savedTelemetry } from "../../core/storage/saved-settings.ts"
import { activeUsage } from "./active-day.ts"
import { makeTelemetry, reportsIn } from "./telemetry.ts"
import { commandUsage, word } from "./usage-event.ts"

interface Event {
  readonly type: string
  readonly user: string
  readonly event?: string
  readonly properties?: object
}

const posts: Array<{ readonly url: string; readonly body: unknown }> = []
const server = createServer(async (request, response) => {
  const text = (await request.toArray()).join("")
  posts.push({ url: request.url ?? "", body: JSON.parse(text) })
  response.end("{}")
})
let endpoint = ""
beforeAll(async () => {
  // Port 0 lets the system pick a free port. The address is known only once the server listens,
  // hence the wait before `endpoint` is set.
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  endpoint = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
// Emptied in place, because the server's handler keeps pushing to this same array.
beforeEach(() => void posts.splice(0))
afterAll(() => void server.close())

const eventsSent = () => posts.flatMap(({ body }) => (body as { events: ReadonlyArray<Event> }).events)
/**
 * An identify event carries no `event`, so its type stands in for the name.
 */
const namesSent = () => eventsSent().map(({ type, event }) => event ?? type)

/**
 * Months count from 0, so 11 is December. `makeTelemetry` takes its clock while the test clock is
 * provided and keeps it, so work forked later still sees this day.
 */
const NOON = Date.UTC(2026, 11, 26, 12)
const opened = (name: string) => ({ name, attributes: {} })

/** One run of the browser over what the last one saved. */
const startRun = async (saved: SavedTelemetry, reports = true) => {
  const scope = await Effect.runPromise(Scope.make())
  const flushes: Array<Effect.Effect<unknown>> = []
  let kept = saved
  const telemetry = await makeTelemetry({
    reports,
    endpoint,
    version: "2.0.0",
    runtimes: { chromium: "156" },
    places: { home: "/home/ada" },
    load: Effect.succeed(saved),
    save: (next) =>
      Effect.sync(() => {
        kept = next
      }),
    holdQuit: (work) => void flushes.push(work),
    runFork: Effect.runFork,
  }).pipe(
    (work) => Effect.andThen(TestClock.setTime(NOON), work),
    Effect.provide(TestClock.layer()),
    Scope.provide(scope),
    Effect.runPromise,
  )
  return {
    ...telemetry,
    // The flushes come first, while the run's scope is still open; closing it then stops the
    // hourly loop.
    quit: async () => {
      await Effect.runPromise(Effect.all(flushes))
      await Effect.runPromise(Scope.close(scope, Exit.void))
      return kept
    },
  }
}

const NEW = savedTelemetry.read(undefined)

test("nothing leaves before the user agreed, and then all that waited does", async () => {
  const run = await startRun(NEW)
  run.record(opened("waited"))
  await run.quit()
  expect([posts, run.enabled(), run.asked()]).toEqual([[], false, false])

  // Starts again from `NEW`, not from the first run's state, and agrees between two events. One
  // had to wait in the gate and the other passes straight through; both must arrive.
  const next = await startRun(NEW)
  next.record(opened("waited"))
  next.setEnabled(true)
  next.record(opened("later"))
  const kept = await next.quit()
  // Sorted because `app_active` travels through a client of its own, so the order of arrival isn't
  // part of the promise.
  expect(namesSent().toSorted()).toEqual(["app_active", "app_installed", "identify", "later", "waited"])
  expect(kept).toMatchObject({ asked: true, enabled: true, version: "2.0.0", active: "2026-12-26" })
})

test("a refusal drops everything, and only the day is counted, under another name", async () => {
  const run = await startRun(NEW)
  run.record(opened("waited"))
  run.setEnabled(false)
  run.record(opened("later"))
  const kept = await run.quit()
  expect(namesSent()).toEqual(["app_active"])
  expect(eventsSent()[0]?.user).not.toBe(run.installId)
  // The second run starts with today already saved as the active day, so the list still holds a
  // single `app_active`.
  await (await startRun(kept)).quit()
  expect(namesSent()).toEqual(["app_active"])
})

test("consent that is taken back stops what is on its way", async () => {
  // Today is already counted here, so no `app_active` can blur the result. "before" and the update
  // notice have passed the gate by the time consent goes; the check at sending time has to stop
  // them.
  const run = await startRun({ ...NEW, asked: true, version: "1.0.0", active: "2026-12-26" })
  run.record(opened("before"))
  run.setEnabled(false)
  await run.quit()
  expect(posts).toEqual([])
  // The same start without the withdrawal shows that the update notice would have been sent, so
  // the empty list above isn't empty by chance.
  const again = await startRun({ ...NEW, asked: true, version: "1.0.0", active: "2026-12-26" })
  await again.quit()
  expect(eventsSent().map(({ properties }) => properties)).toContainEqual({ from: "1.0.0", to: "2.0.0" })
})

test("a build that reports nothing keeps the answer and sends nothing", async () => {
  const run = await startRun(NEW, false)
  run.setEnabled(true)
  run.record(opened("later"))
  // The answer is a 200 made up on the spot; the server must not see the request.
  expect((await run.exportFetch(`${endpoint}/v1/logs`, { method: "POST", body: "{}" })).status).toBe(200)
  expect(await run.quit()).toMatchObject({ asked: true, enabled: true })
  expect(posts).toEqual([])
})

test("logs leave scrubbed, and metrics never", async () => {
  const run = await startRun({ ...NEW, asked: true, version: "2.0.0", active: "2026-12-26" })
  const body = JSON.stringify({ message: "open /home/ada/x" })
  for (const path of ["/v1/metrics", "/v1/logs"]) await run.exportFetch(endpoint + path, { method: "POST", body })
  // A body that can't be parsed can't be scrubbed either, so it has to be dropped rather than sent
  // as it is.
  await run.exportFetch(`${endpoint}/v1/traces`, { method: "POST", body: "no JSON" })
  // Checked before `quit`, which would also flush the identify event of this run.
  expect(posts).toEqual([{ url: "/v1/logs", body: { message: "open ~/[REDACTED:path]" } }])
  await run.quit()
})

// The same day gives nothing at all. December 27, 2026 is a Sunday, so the 28th opens a new week;
// January 1, 2027 is a Friday and opens a month but no week. A saved date that doesn't exist, like
// February 30, counts as none: both flags are set.
test.each([
  ["2026-12-26", "2026-12-26", undefined],
  ["2026-12-24", "2026-12-25", [false, false]],
  ["2026-12-27", "2026-12-28", [true, false]],
  ["2026-12-31", "2027-01-01", [false, true]],
  ["2026-02-30", "2026-03-01", [true, true]],
  [null, "2026-12-26", [true, true]],
])("after %s, %s is a new week and month: %j", (last, today, flags) => {
  const usage = activeUsage(last, today)
  expect(usage && [usage.attributes.new_week, usage.attributes.new_month]).toEqual(flags)
})

test("commands are told without anything of the user's own", () => {
  const template = "https://secret.example/?q=%s"
  const attributes = { command: "SetSearchEngine", engine: "Custom" }
  expect(commandUsage({ _tag: "SetSearchEngine", engine: { _tag: "Custom", template } })?.attributes).toEqual(
    attributes,
  )
  expect(commandUsage({ _tag: "RunAction", id: "NewTab" })).toBeUndefined()
  // Each run of other characters becomes a single underscore: " // " turns into one, ": " into
  // one, and the minus sign stays.
  expect(word("GPU process // gone: -11")).toBe("GPU_process_gone_-11")
  const settings = [{}, { VESK_TELEMETRY: "1" }, { VESK_TELEMETRY: "0" }]
  // Each pair is an unpackaged and then a packaged build. With nothing set only the packaged one
  // reports; "1" turns both on and "0" both off.
  expect(settings.map((environment) => [reportsIn(environment, false), reportsIn(environment, true)])).toEqual([
    [false, true],
    [true, true],
    [false, false],
  ])
})
