/*
 * Drives the session writer with a virtual clock and a fake storage, so that long delays are
 * checked without waiting. `withWriter` builds a writer around a mutable model; the tests change
 * the model, report the change and move the clock. The fake storage notes a write before answering
 * it, so refused saves are listed too.
 */
import { Deferred, Effect, type Scope } from "effect"
import { TestClock } from "effect/testing"
import { expect, it } from "vitest"
import { makeSessionWriter, type SessionWriter } from "./session-writer.ts"

interface Model {
  text: string
  enabled: boolean
  saves: (text: string) => Effect.Effect<boolean>
}

interface Bench {
  readonly writer: SessionWriter
  readonly model: Model
  /** The time and the text of each write, a synchronous one marked. */
  readonly writes: Array<string>
  readonly at: (time: number) => Effect.Effect<void>
}

const withWriter = (work: (bench: Bench) => Effect.Effect<void, never, Scope.Scope>) =>
  Effect.gen(function* () {
    // `note` runs in plain callbacks where no effect can be yielded, so it needs the clock itself
    // to read the time.
    const clock = yield* TestClock.testClockWith(Effect.succeed)
    const writes: Array<string> = []
    const model: Model = { text: "a", enabled: true, saves: () => Effect.succeed(true) }
    const note = (text: string) => writes.push(`${clock.stateUnsafe().timestamp} ${text}`)
    const writer = yield* makeSessionWriter({
      storage: {
        save: (_, text) => {
          note(text)
          return model.saves(text)
        },
        // Succeeds whatever `model.saves` answers, so a flush can land while ordinary saves fail.
        saveNow: (_, text) => {
          note(`${text} now`)
          return true
        },
      },
      file: "tabs.json",
      read: () => model.text,
      enabled: () => model.enabled,
    })
    // Matches the model's first text. Without it nothing would count as committed, and an undone
    // change would be written.
    writer.restored("a")
    yield* work({ writer, model, writes, at: TestClock.setTime })
  }).pipe(Effect.scoped, Effect.provide(TestClock.layer()), Effect.runPromise)

it("writes a burst once, a second after its first change, with the titles that waited longer", () =>
  withWriter(
    Effect.fnUntraced(function* ({ writer, model, writes, at }) {
      model.text = "title"
      writer.changed(true)
      yield* at(2000)
      for (const text of ["b", "c", "d"]) {
        model.text = text
        writer.changed()
        yield* TestClock.adjust(300)
      }
      yield* at(20_000)
      // The regular timer starts with "b" at 2000 and is not restarted by "c" and "d", so it fires
      // at 3000 and reads "d". That write also cancels the title's timer, due at 10000.
      expect(writes).toEqual(["3000 d"])
      model.text = "title"
      writer.changed(true)
      yield* at(40_000)
      expect(writes).toEqual(["3000 d", "30000 title"])
    }),
  ))

it("writes nothing for a change that was undone, except at a checkpoint", () =>
  withWriter(
    Effect.fnUntraced(function* ({ writer, writes, at, model }) {
      writer.changed()
      yield* at(5000)
      writer.flush()
      // The save at 1000 found the committed text and only marked the revision durable.
      expect([writer.pending(), writes]).toEqual([false, []])
      expect(yield* writer.checkpoint).toBe(true)
      model.saves = () => Effect.succeed(false)
      expect(yield* writer.checkpoint).toBe(false)
      expect(writes).toEqual(["5000 a", "5000 a"])
    }),
  ))

it("retries a failed save after 2, 4, 8, 16 and then every 30 seconds", () =>
  withWriter(
    Effect.fnUntraced(function* ({ writer, model, writes, at }) {
      model.saves = () => Effect.succeed(false)
      model.text = "b"
      writer.changed()
      yield* at(100_000)
      // The gaps are 2, 4, 8 and 16 seconds; the fifth would be 32 and is capped at 30.
      expect(writes.map((write) => Number.parseInt(write, 10) / 1000)).toEqual([1, 3, 7, 15, 31, 61, 91])
      model.saves = () => Effect.succeed(true)
      yield* at(200_000)
      expect([writes.length, writer.pending()]).toEqual([8, false])
    }),
  ))

it("keeps what a flush wrote while a save was under way", () =>
  withWriter(
    Effect.fnUntraced(function* ({ writer, model, writes, at }) {
      const landed = yield* Deferred.make<boolean>()
      model.saves = () => Deferred.await(landed)
      model.text = "b"
      writer.changed()
      yield* at(1000)
      writer.flush()
      // This save has turn 1, but the flush has made revision 2 durable, so its failure is ignored
      // and no retry starts.
      yield* Deferred.succeed(landed, false)
      yield* at(60_000)
      expect([writes, writer.pending()]).toEqual([["1000 b", "1000 b now"], false])
    }),
  ))

it("leaves a change reported while disabled for the next write", () =>
  withWriter(
    Effect.fnUntraced(function* ({ writer, model, writes, at }) {
      model.enabled = false
      model.text = "b"
      writer.changed()
      yield* at(5000)
      writer.flush()
      model.enabled = true
      yield* at(9000)
      // The timer fired at 1000 while disabled, and such a write neither marks the change durable
      // nor starts a timer again.
      expect(writes).toEqual([])
      writer.changed()
      yield* at(20_000)
      expect(writes).toEqual(["10000 b"])
    }),
  ))

it("erases the backup by a second save, also when quitting in between", () =>
  withWriter(
    Effect.fnUntraced(function* ({ writer, model, writes }) {
      expect(yield* writer.erase).toBe(true)
      expect(writes).toEqual(["0 a", "0 a"])
      model.saves = () => Effect.succeed(false)
      expect(yield* writer.erase).toBe(false)
      writer.flush()
      writer.flush()
      // The failed erase stops after one save. The first flush then writes twice to replace the
      // backup as well, and the second finds nothing left to do.
      expect(writes.slice(2)).toEqual(["0 a", "0 a now", "0 a now"])
    }),
  ))
