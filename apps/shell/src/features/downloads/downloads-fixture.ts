/*
 * Runs the real downloads code against a fake desktop, fake sessions and downloads that a test
 * drives by hand, while files are written to a real folder. A test takes a download, delivers
 * bytes or an end, waits with settle, and then looks at the list, the files and the log of calls.
 * Native questions wait in a queue until the test answers them. A restart quits one run and opens
 * the next on the same folder, so that what was saved can be checked.
 */
import * as fs from "node:fs"
import { join } from "node:path"
import { setImmediate as nextTurn } from "node:timers/promises"
import {
  Desktop,
  type DownloadEvent,
  type DownloadHandle,
  type HostWindow,
  type MenuItem,
  type Session,
  UiHost,
  type UiRequest,
} from "@ferrune/engine"
import { type DownloadId, ProfileId } from "@ferrune/protocol"
import { Deferred, Effect, Exit, Queue, Scope, Stream } from "effect"
import { Storage } from "../../core/storage/storage.ts"
import { inFolder, openStorage } from "../../core/storage/storage-fixture.ts"
import { FakePage } from "../../core/tabs/fake-page.ts"
import { type Downloads, type DownloadsOptions, makeDownloads } from "./downloads.ts"

export const WORK = ProfileId.make("work")
export const HIDDEN = ProfileId.make("hidden")

/** A download whose bytes the test delivers. */
class FakeDownload implements DownloadHandle {
  readonly url: string
  readonly suggestedName: string
  /**
   * The queue is unbounded and keeps events until they are read, so a test may finish a download
   * right after taking it, before anything listens.
   */
  readonly #queue = Effect.runSync(Queue.unbounded<DownloadEvent>())
  /**
   * The Done event itself still passes, and then the stream ends.
   */
  readonly events = Stream.fromQueue(this.#queue).pipe(Stream.takeUntil(({ _tag }) => _tag === "Done"))
  path = ""
  received = 0
  total = 10
  current: ReturnType<DownloadHandle["state"]> = "Progressing"

  constructor(suggestedName: string, url = `https://files.test/${encodeURIComponent(suggestedName)}`) {
    this.suggestedName = suggestedName
    this.url = url
  }

  #report(state: FakeDownload["current"], event: DownloadEvent) {
    // An end is final: whatever is reported after it changes no state and sends no event.
    if (this.current === "Completed" || this.current === "Cancelled" || this.current === "Interrupted") return
    this.current = state
    Queue.offerUnsafe(this.#queue, event)
  }

  saveTo = (path: string) => {
    this.path = path
    // Creates the empty file that keeps the place, and throws if the path is already in use.
    fs.writeFileSync(path, "", { flag: "wx" })
  }
  state = () => this.current
  receivedBytes = () => this.received
  totalBytes = () => this.total
  pause = () => this.#report("Paused", { _tag: "Updated" })
  resume = () => this.#report("Progressing", { _tag: "Updated" })
  receive = (bytes: number) => {
    this.received = bytes
    // Reports the current state again, so bytes that arrive during a pause don't resume the
    // download.
    this.#report(this.current, { _tag: "Updated" })
  }
  finish = (text = this.suggestedName) => {
    // The content has to be on disk before Done is reported, because the file may be moved as soon
    // as that event is read.
    fs.writeFileSync(this.path, text)
    this.#report("Completed", { _tag: "Done", state: "Completed" })
  }
  cancel = () => this.#fail("Cancelled")
  interrupt = () => this.#fail("Interrupted")
  #fail(state: "Cancelled" | "Interrupted") {
    // An unfinished download takes its partial file with it. A completed one leaves the file, so a
    // test can see whether the downloads code deletes it.
    if (this.current !== "Completed") fs.rmSync(this.path, { force: true })
    this.#report(state, { _tag: "Done", state })
  }
}

export interface TestDownloads extends Downloads {
  readonly folder: string
  readonly files: () => ReadonlyArray<string>
  readonly take: (name: string, privateTo?: ProfileId) => FakeDownload
  readonly states: () => ReadonlyArray<readonly [name: string, state: string]>
  /** The native question that waits. */
  readonly question: () => string | undefined
  readonly answer: (button: number) => void
  readonly did: Did
  readonly choose: (id: DownloadId, label: string) => void
  readonly serve: (url: string) => Promise<Response>
  /** Ends this run of the browser, and begins the next one. */
  readonly restart: Effect.Effect<TestDownloads>
}

const QUIET_TURNS = 50

/** Lets what is going on come to rest. */
export const settle = Effect.promise(async () => {
  // Pending file system requests show up among the active resources under these names. Timers
  // don't count, so a test that depends on a delay has to sleep for it.
  const isBusy = () => process.getActiveResourcesInfo().some((kind) => /^(FSReq|CloseReq)/.test(kind))
  // One quiet turn proves little, since a promise callback may start the next file operation. The
  // count therefore goes back to 0 at each busy turn and has to reach 50 in a row.
  for (let quiet = 0; quiet < QUIET_TURNS; quiet = isBusy() ? 0 : quiet + 1) await nextTurn()
})

type Did = Array<ReadonlyArray<unknown>>

const noting =
  (did: Did) =>
  (name: string) =>
  (...values: ReadonlyArray<unknown>) =>
    void did.push([name, ...values])

/** Its questions wait for the test's answers. */
const fakeDesktop = (folder: string, note: ReturnType<typeof noting>) => {
  const target = join(folder, "Downloads")
  fs.mkdirSync(target, { recursive: true })
  const questions: Array<readonly [string, Deferred.Deferred<number>]> = []
  let menu: ReadonlyArray<MenuItem> = []
  let quit = () => {}
  const known = {
    // Names other than downloads, such as userData, give the outer folder, so saved data stays out
    // of the listed download files.
    path: (name: string) => (name === "downloads" ? target : folder),
    ask: (_: unknown, { message, detail }: { message: string; detail: string }) => {
      const answer = Deferred.makeUnsafe<number>()
      // Message and detail are joined with a space, which is the text that a test compares.
      questions.push([`${message} ${detail}`, answer])
      return Deferred.await(answer)
    },
    popup: (items: ReadonlyArray<MenuItem>) => {
      menu = items
    },
    thumbnail: (path: string, size: number) =>
      Effect.sync(() => {
        note("thumbnail")(size)
        // Only .png files have a picture. It is a single byte made from the size, so 48 gives 48
        // and 1024 gives 0.
        return path.endsWith(".png") ? Uint8Array.of(size % 256) : undefined
      }),
    beforeQuit: (listener: () => void) => {
      // Only the listener registered last is kept and called on quitting.
      quit = listener
    },
    trash: (path: string) => Effect.sync(() => fs.rmSync(path)),
    openPath: note("open"),
    reveal: note("reveal"),
    writeText: note("copy"),
    downloadFinished: note("finished"),
  }
  return {
    ...(known as unknown as Desktop["Service"]),
    menu: () => menu,
    quit: () => quit(),
    question: () => questions[0]?.[0],
    // Answers the oldest question and takes it off the queue, so the next one becomes visible. It
    // throws when none is waiting.
    answer: (button: number) => Deferred.doneUnsafe(questions.shift()![1], Effect.succeed(button)),
  }
}

/** The downloads of one run of the browser, which keeps its files in the folder. */
export const openDownloads = (folder: string, options: Partial<DownloadsOptions> = {}): Effect.Effect<TestDownloads> =>
  Effect.gen(function* () {
    // The scope is made by hand because it has to outlive this effect and be closed by restart.
    const scope = yield* Scope.make()
    const did: Did = []
    const note = noting(did)
    const desktop = fakeDesktop(folder, note)
    // Until the downloads code registers its handler, a request would wait forever.
    let serve: (request: UiRequest) => Effect.Effect<Response> = () => Effect.never
    const target = desktop.path("downloads")
    const uiHost = {
      serveUi: (_: string, handler: typeof serve) => {
        serve = handler
      },
    } as unknown as UiHost["Service"]

    const downloads = yield* makeDownloads({
      window: { isDestroyed: () => false, setProgress: note("progress") } as unknown as HostWindow,
      onChange: note("change"),
      closeOverlay: note("leave"),
      listPage: () => new FakePage(),
      // A retry is only written to the log and brings no download; the test has to take the new
      // one itself.
      sessionOf: (profile) =>
        ({ download: (...asked: ReadonlyArray<unknown>) => note("again")(profile, ...asked) }) as unknown as Session,
      ...options,
    }).pipe(
      Effect.provideService(Desktop, desktop),
      Effect.provideService(UiHost, uiHost),
      Effect.provideService(Storage, yield* Scope.provide(openStorage(), scope)),
      Scope.provide(scope),
    )

    return {
      ...downloads,
      folder: target,
      did,
      files: () => fs.readdirSync(target).sort(),
      take: (name, privateTo) => {
        const item = new FakeDownload(name)
        // A given private profile is both the profile of the download and the one it is private
        // to; otherwise the download belongs to WORK and is private to none.
        downloads.track(item, privateTo ?? WORK, privateTo ?? null)
        return item
      },
      states: () => downloads.list().map(({ name, state }) => [name, state]),
      question: desktop.question,
      answer: desktop.answer,
      choose: (id, label) => {
        // Opening the menu replaces the items kept by the fake desktop, so the search below sees
        // the state of this moment.
        downloads.menu(id)
        const item = desktop.menu().find((known) => known._tag === "Action" && known.label === label)
        // A disabled entry throws like a missing one, so tests can expect the error where
        // something must not be offered.
        if (item?._tag !== "Action" || item.enabled === false) throw new Error(`${label} can't be chosen`)
        item.run()
      },
      serve: (url) => Effect.runPromise(serve({ url, method: "GET" })),
      restart: Effect.suspend(() => {
        // Quitting comes before the scope is closed, so that the last save is done before the next
        // run reads the folder.
        desktop.quit()
        return Scope.close(scope, Exit.void)
      }).pipe(Effect.andThen(Effect.suspend(() => openDownloads(folder, options)))),
    }
  })

/** A test with a downloads folder of its own. */
export const inDownloads =
  (
    test: (downloads: TestDownloads, warnings: ReadonlyArray<string>) => Generator<Effect.Effect<unknown>, void, never>,
    options?: Partial<DownloadsOptions>,
  ) =>
  () =>
    inFolder((folder, warnings) =>
      Effect.flatMap(openDownloads(folder, options), (downloads) => Effect.gen(() => test(downloads, warnings))),
    )
