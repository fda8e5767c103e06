import { basename, dirname, join } from "node:path"
import { Desktop, type DownloadEvent, type DownloadHandle, forEachEvent, type Page } from "@ferrune/engine"
import { DownloadId, keptAddress, type ProfileId } from "@ferrune/protocol"
import { Clock, Effect, Exit, Fiber, FiberSet } from "effect"
import { Disk } from "../../core/storage/disk.ts"
import { freeName } from "../../process/free-name.ts"
import { arrivalPath, moveToFreeName } from "./download-files.ts"
import type { DownloadList, DownloadsState } from "./download-list.ts"
import { fileNameOf, isRisky } from "./download-name.ts"
import type { DownloadQuestions } from "./download-questions.ts"
import { markDownloaded } from "./quarantine.ts"

/** Asks whether the page may download at all; nothing when it may. */
export type Admission = (page: Page | undefined, url: string) => Effect.Effect<boolean> | undefined

interface Arrival {
  readonly id: DownloadId
  readonly item: DownloadHandle
  readonly arrivesAt: string
  readonly path: string
  readonly source: Parameters<typeof markDownloaded>[1]
}

/** What a page made itself can't be had again by its address, which may be as long as the file. */
const listedAddress = (url: string) => (/^(blob|data):/i.test(url) ? "" : keptAddress(url))

let lastNumber = 0

export const newDownloadId = (now: number): DownloadId =>
  DownloadId.make(`${now.toString(36)}-${(lastNumber++).toString(36)}`)

export const makeArrivals = Effect.fnUntraced(function* (
  state: DownloadsState,
  downloads: DownloadList,
  { mayKeep }: DownloadQuestions,
  admission: Admission,
) {
  const [desktop, disk, clock] = yield* Effect.all([Desktop, Disk, Clock.Clock])
  const runFork = yield* FiberSet.makeRuntime<never>()

  /** Whether a file has the path, or another one that is arriving will. */
  const isTaken = (path: string, by?: DownloadId) =>
    disk.existsSync(path) || state.arriving.entries().some(([id, other]) => id !== by && other.path === path)

  const giveName = ({ id, arrivesAt, path }: Arrival) => {
    return Effect.tryPromise(() =>
      moveToFreeName(disk, arrivesAt, basename(path), (name) => isTaken(join(dirname(path), name), id)),
    ).pipe(
      Effect.catchCause((cause) =>
        Effect.as(Effect.logWarning("Could not give a download its name", cause), arrivesAt),
      ),
    )
  }

  const complete = Effect.fnUntraced(function* (arrival: Arrival) {
    const path = yield* giveName(arrival)
    yield* markDownloaded(path, arrival.source).pipe(
      Effect.catchCause((cause) => Effect.logWarning("Could not mark a download as from the internet", cause)),
    )
    downloads.end(arrival.id, "Completed", path)
    desktop.downloadFinished(path)
  }, Effect.uninterruptible)

  const discard = ({ id, arrivesAt }: Arrival) =>
    Effect.tryPromise(() => disk.promises.rm(arrivesAt, { force: true })).pipe(
      Effect.catchCause((cause) => Effect.logWarning("Could not delete a discarded download", cause)),
      Effect.andThen(Effect.sync(() => downloads.end(id, "Cancelled"))),
    )

  /** Follows a download to its end, which waits for the user's consent when the file is whole before that. */
  const follow = (arrival: Arrival, consent: Fiber.Fiber<boolean>) => {
    const { id, item } = arrival
    const handle = Effect.fnUntraced(function* (event: DownloadEvent) {
      if (event._tag === "Updated") return downloads.update(id, item)
      if (event.state === "Completed") {
        const kept = yield* Fiber.await(consent)
        return yield* Exit.isSuccess(kept) && kept.value ? complete(arrival) : discard(arrival)
      }
      downloads.end(id, event.state)
      yield* Fiber.interrupt(consent)
    })
    return forEachEvent(item.events, handle, "A download's event").pipe(
      // However its events end, nothing goes on arriving for ever.
      Effect.andThen(Effect.sync(() => downloads.end(id, "Interrupted"))),
    )
  }

  /** The first no is the answer. Meanwhile nothing more arrives. */
  const ask = Effect.fnUntraced(function* (item: DownloadHandle, questions: ReadonlyArray<Effect.Effect<boolean>>) {
    if (questions.length === 0) return true
    item.pause()
    for (const question of questions) {
      if (yield* Effect.catchCause(question, () => Effect.succeed(false))) continue
      item.cancel()
      return false
    }
    item.resume()
    return true
  })

  /**
   * Must take the download before it returns, or the engine drops it. These decide whether a file may come, one after the other:
   * the platform, which ends endless rows of them (`download-allowance.ts`); the profile's session, which leaves out what only a
   * start would bring again (`session-handlers.ts`); and here the guard of agents and, for what can run programs, the user.
   */
  return (item: DownloadHandle, profile: ProfileId, privateTo: ProfileId | null): void => {
    const folder = join(desktop.path("downloads"), ...(item.folders ?? []).map(fileNameOf))
    const startedAt = clock.currentTimeMillisUnsafe()
    const id = newDownloadId(startedAt)
    const name = freeName(fileNameOf(item.suggestedName), (other) => isTaken(join(folder, other)))
    const [arrivesAt, path] = [arrivalPath(folder, id), join(folder, name)]
    item.saveTo(arrivesAt)
    const { url, page } = item
    const source = privateTo === null ? { url, referrer: page?.url() } : { url: "" }
    const questions = [admission(page, url), isRisky(name) ? mayKeep({ name, url }, page) : undefined]
    const consent = runFork(
      ask(
        item,
        questions.filter((question) => question !== undefined),
      ),
    )
    const cancel = () => {
      item.cancel()
      // A whole file waits for nothing but the answer.
      consent.interruptUnsafe()
    }
    downloads.add(
      { id, url: listedAddress(url), path, profile, startedAt, ...(privateTo !== null && { privateTo }) },
      { item, path, cancel },
    )
    runFork(follow({ id, item, arrivesAt, path, source }, consent))
    item.listed?.(id)
  }
})
