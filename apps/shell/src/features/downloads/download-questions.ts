import { Desktop, type HostWindow, type MessageBox, type Page } from "@ferrune/engine"
import { Clock, Effect } from "effect"

type Asked = { readonly name: string; readonly url: string }

const MAX_WAITING_BOXES = 3
const FLOOD_ENDS_AFTER_MS = 5_000

const RUNS_PROGRAMS = "This kind of file can run programs on your computer."

const hostOf = (url: string) => URL.parse(url)?.host || "a page"

const keepBox = ({ name, url }: Asked): MessageBox => ({
  kind: "Warning",
  message: `Keep “${name}”?`,
  detail: `${RUNS_PROGRAMS} Keep it only if you trust ${hostOf(url)}.`,
  buttons: ["Keep", "Discard"],
  defaultButton: 1,
  cancelButton: 1,
})

const openBox = ({ name, url }: Asked): MessageBox => ({
  kind: "Warning",
  message: `Open “${name}”?`,
  detail: url === "" ? RUNS_PROGRAMS : `${RUNS_PROGRAMS} It came from ${hostOf(url)}.`,
  buttons: ["Open", "Cancel"],
  defaultButton: 1,
  cancelButton: 1,
})

/** What extensions download themselves comes from no page. */
const NO_PAGE = {}

/** Nothing can be done under a box: a page that brings more of them than the user answers gets a no until it rests. */
const makeFloodGuard = () => {
  const sources = new WeakMap<object, { waiting: number; refusedAt: number }>()
  return Effect.fnUntraced(function* (source: Page | typeof NO_PAGE, question: Effect.Effect<boolean>) {
    const now = yield* Clock.currentTimeMillis
    const known = sources.get(source) ?? { waiting: 0, refusedAt: Number.NEGATIVE_INFINITY }
    sources.set(source, known)
    if (known.waiting >= MAX_WAITING_BOXES || now - known.refusedAt < FLOOD_ENDS_AFTER_MS) {
      known.refusedAt = now
      return false
    }
    known.waiting++
    return yield* Effect.ensuring(
      question,
      Effect.sync(() => known.waiting--),
    )
  })
}

/** What is asked before a file that can run programs is kept, and before it is opened. */
export const makeDownloadQuestions = Effect.fnUntraced(function* (window: HostWindow) {
  const desktop = yield* Desktop
  const ask = (box: MessageBox) =>
    Effect.suspend(() => desktop.ask(window, box)).pipe(
      Effect.map((button) => button === 0),
      Effect.catchCause((cause) => Effect.as(Effect.logWarning("Could not ask about a download", cause), false)),
    )
  const guarded = makeFloodGuard()
  return {
    mayKeep: (download: Asked, page?: Page) => guarded(page ?? NO_PAGE, ask(keepBox(download))),
    mayOpen: (download: Asked) => ask(openBox(download)),
  }
})

export type DownloadQuestions = Effect.Success<ReturnType<typeof makeDownloadQuestions>>
