/*
 * Tests the mod host on a test clock, so that minutes of feed pauses and the delay before saving
 * pass at once. `withHost` builds a host in a scope of its own, with an array in place of the
 * file, and hands both to a generator. Most checks read the host's views; those about saving read
 * the array. Row filling and the reading of saved text are also tested directly, without a host.
 */
import type { ModManifest, ModView } from "@ferrune/protocol"
import { Effect } from "effect"
import { TestClock } from "effect/testing"
import { expect, test } from "vitest"
import { type ModHost, type ModHostOptions, makeModHost } from "./mod-host.ts"
import { modRows } from "./mod-rows.ts"
import { savedMods } from "./saved-mods.ts"

const widget = (id: string, state: "session" | "profile" = "profile"): ModManifest => ({
  manifestVersion: 1,
  id,
  name: id,
  ui: { source: "mod.draw()", state, sidebar: { height: 60 }, toolbar: { width: 40 } },
})

const feed = (rows: NonNullable<NonNullable<ModManifest["sidebar"]>["rows"]> = [{ text: "{a}" }]): ModManifest => ({
  manifestVersion: 1,
  id: "feed",
  name: "Feed",
  sidebar: { source: { url: "https://feeds.example/", minutes: 5 }, rows },
})

/**
 * `fails` is asked at each write, so a test can let the storage recover midway.
 */
type Given = Partial<Omit<ModHostOptions, "storage">> & { readonly fails?: () => boolean }

/** A host whose files are the texts in `written`. */
const withHost = (
  given: Given,
  use: (host: ModHost, written: Array<string>) => Generator<Effect.Effect<unknown>, void, never>,
) => {
  const { fails = () => false, ...options } = given
  const written: Array<string> = []
  // `push` returns the new length, so a write that goes through gives true; a failing one gives
  // false and leaves the array alone.
  const saveNow = (text: string) => !fails() && written.push(text) > 0
  return makeModHost({
    initial: [],
    storage: { saveNow, save: (text) => Effect.sync(() => saveNow(text)) },
    read: () => Effect.fail("offline"),
    publish: () => {},
    changed: () => {},
    ...options,
  }).pipe(
    Effect.flatMap((host) => Effect.gen(() => use(host, written))),
    Effect.scoped,
    Effect.provide(TestClock.layer()),
    Effect.runPromise,
  )
}

/**
 * Even a step of zero gives forked work, such as a save, its turn.
 */
const settle = (time: number | string = 0) => TestClock.adjust(time as never)
const only = (host: ModHost): ModView => host.views()[0]!

test("rows are filled from the feed; one that lacks a field is left out, and a link that isn't safe is no link", () => {
  // The line break and the direction mark in the first title each turn into a space, hence the two
  // spaces in `One  eno!`.
  const data = {
    list: [
      { title: "One\n\u202eeno", url: "https://a.example/1" },
      { title: 21.5, url: "http://a.example" },
    ],
    none: null,
  }
  // `0` and `1` are places in the list. `01` is not read as a place and `2` is past the end, so
  // both rows drop out.
  const rows = ["0", "1", "01", "2"].map((at) => ({ text: `{list.${at}.title}!`, url: `{list.${at}.url}` }))
  expect(modRows(feed([...rows, { text: "{none}" }, { text: "Plain" }]), data)).toEqual([
    { text: "One  eno!", url: "https://a.example/1" },
    { text: "21.5!", url: null },
    { text: "Plain", url: null },
  ])
  // Without a feed there is nothing to fill in, so the braces stay as text.
  const plain: ModManifest = { manifestVersion: 1, id: "a", name: "A", sidebar: { rows: [{ text: "{a}" }] } }
  expect(modRows(plain)).toEqual([{ text: "{a}", url: null }])
})

test("a feed refreshes on time, keeps its rows when it fails, and is forgotten by a mod that was replaced", async () => {
  let answer: Effect.Effect<string, string> = Effect.succeed('{"a": 1}')
  const reads: Array<string> = []
  const read = (url: string) =>
    Effect.suspend(() => {
      reads.push(url)
      return Effect.delay(answer, "1 second")
    })
  await withHost({ read, initial: [{ manifest: feed(), enabled: true }] }, function* (host) {
    expect(only(host)).toMatchObject({ status: "Loading", rows: [] })
    yield* settle("1 second")
    expect(only(host)).toMatchObject({ status: "Ready", rows: [{ text: "1" }] })
    answer = Effect.fail("offline")
    // The first read ended at 1 second. Five minutes later, at 301, the second begins, and it
    // fails at 302; the row from before stays.
    yield* settle("301 seconds")
    expect([reads.length, only(host).status, only(host).rows.length]).toEqual([2, "Failed", 1])

    answer = Effect.succeed('{"a": "late"}')
    host.refresh("feed")
    // Does nothing, as the mod is loading already: the count goes from 2 to 3, not 4.
    host.refresh("feed")
    expect([reads.length, only(host).status]).toEqual([3, "Loading"])
    host.save({ ...feed([{ text: "{b}" }]), name: "New" })
    yield* settle("2 seconds")
    // Saving stopped the third read and began a fourth. Its answer has no `b`, so no row can be
    // filled and the mod counts as failed, without the rows of the mod it replaced.
    expect(only(host)).toMatchObject({ manifest: { name: "New" }, status: "Failed", rows: [] })
    host.enable("feed", false)
    yield* settle("1 hour")
    // An hour would hold many reads, but a disabled mod has no feed running.
    expect([reads.length, only(host).status]).toEqual([4, "Ready"])
  })
})

test("frames share what their own installation wrote, for as long as the mod says", async () => {
  await withHost({}, function* (host, written) {
    for (const id of ["kept", "session"]) host.save(widget(id, id === "kept" ? "profile" : "session"))
    const [kept, session] = host.views().map(({ instance = "" }) => instance)
    yield* settle()
    // Drops the texts that the two installs wrote, so that what follows counts writes of shared
    // state alone.
    written.length = 0
    // `2` replaces `1`. The last two are refused: one isn't JSON, and the other is 4098 characters
    // long with its quotes.
    for (const value of ["1", "2", "not JSON", JSON.stringify("x".repeat(4096))]) host.share("kept", kept!, value)
    // A right instance for the wrong mod is refused as well.
    host.share("kept", session!, "3")
    host.share("session", session!, "4")
    yield* settle("350 millis")
    // Both accepted values of `kept` went out in one write, and the session's `4` isn't in it.
    expect(written.map((text) => savedMods.read(text).map(({ shared }) => shared))).toEqual([["2", undefined]])
    // Off and on again: state of a profile survives this, state of a session doesn't.
    for (const id of ["kept", "session"]) for (const on of [false, true]) host.enable(id, on)
    expect(host.views().map(({ shared }) => shared)).toEqual(["2", undefined])
    expect(host.views().map(({ instance }) => instance)).not.toContain(kept)
    // The same id now asks for another lifetime, so the old state isn't handed over.
    host.save(widget("kept", "session"))
    expect(host.find("kept")?.shared).toBeUndefined()
  })
})

test("a surface stays hidden while the mod has it, and what could not be written is written at the end", async () => {
  let full = true
  await withHost({ fails: () => full }, function* (host, written) {
    host.save(widget("a"))
    host.show("a", "toolbar", false)
    // The widget has no such surface, so this leaves no trace in `hidden`.
    host.show("a", "newTab", false)
    host.save({ ...widget("a"), name: "B" })
    expect(only(host)).toMatchObject({ hidden: ["toolbar"], manifest: { name: "B" } })
    // The new manifest has no toolbar, and with it goes the wish to hide one.
    host.save({ ...widget("a"), ui: { source: "x", sidebar: { height: 60 } } })
    expect(only(host).hidden).toBeUndefined()
    yield* settle()
    host.saveNow()
    expect(written).toEqual([])
    full = false
    host.saveNow()
    host.saveNow()
    // The first call wrote everything; the second found nothing new.
    expect(written.length).toBe(1)
    // Refused, as it has neither a sidebar nor a UI to show.
    host.save({ manifestVersion: 1, id: "bad", name: "Bad" })
    host.remove("a")
    expect(host.views()).toEqual([])
  })
})

test("the file's damaged and doubled mods cost only themselves", () => {
  const mod = (id: string, over: object = {}) => ({ manifest: widget(id), enabled: true, ...over })
  const text = JSON.stringify([
    mod("a", { shared: "1" }),
    mod("b", { shared: 5 }),
    mod("a", { shared: "2", enabled: false }),
    mod("c", { unknown: true }),
    { manifest: { manifestVersion: 1, id: "d", name: "D" }, enabled: true },
  ])
  // The later `a` wins but takes the place of the first. `b` loses its ill-typed state and stays,
  // while `c` with its unknown field and `d` with nothing to show are dropped.
  expect(savedMods.read(text).map(({ manifest, enabled, shared }) => [manifest.id, enabled, shared])).toEqual([
    ["a", false, "2"],
    ["b", true, undefined],
  ])
  expect([savedMods.readable(text), savedMods.readable(JSON.stringify([mod("a")]))]).toEqual(["Partial", "Whole"])
})
