import { type ControlError, fail, type PageStatus } from "@ferrune/control"
import type { TabId } from "@ferrune/protocol"
import { Clock, Effect, Option } from "effect"
import { makeActing } from "./acting.ts"
import { makeChoosers } from "./choosers.ts"
import { makeForms } from "./forms.ts"
import { makeFrames, untilDialog } from "./frames.ts"
import type { MayRead } from "./may-read.ts"
import { noJson } from "./no-json.ts"
import { send } from "./protocol.ts"
import { makeReading } from "./reading.ts"
import { makeTabs, type TabControl, type TabsOptions } from "./tabs.ts"
import { makeWaiting } from "./waiting.ts"

export { DEFAULT_TIMEOUT_MS } from "./in-time.ts"

export const ELSEWHERE = "The page went to another site during approval. Try again."

const SETTLE_MS = 150
const CHECK_MS = 100
/** Only a page that hangs takes longer. */
const TITLE_WITHIN_MS = 2_000

export type PageDriver = ReturnType<typeof makePages>

/** Chromium's words for what it can't take out of a page. */
const NOT_PLAIN = /^Object (couldn't be returned by value|reference chain is too long)/

/** What a script's result is as JSON text, which not everything can be. */
const evaluatedJson = (value: unknown): Effect.Effect<string, ControlError> =>
  Effect.try({
    try: () => JSON.stringify(value) ?? "undefined",
    catch: (cause) => noJson(cause instanceof Error ? cause.message : String(cause)),
  })

/** Reads and drives pages for agents. */
export const makePages = ({
  mayRead = () => Effect.succeed(true),
  ...options
}: Omit<TabsOptions, "mayRead"> & { mayRead?: MayRead }) => {
  const tabs = makeTabs({ ...options, mayRead })
  const frames = makeFrames(tabs)
  const choosers = makeChoosers(tabs, frames)
  const acting = makeActing(tabs, frames, choosers)

  /** The browser hears a new page's title a moment after the page. */
  const titleOf = Effect.fnUntraced(function* (tab: TabId, { page }: TabControl) {
    const told = yield* Effect.flatMap(frames.mainFrame(tab), (main) =>
      frames.evaluateIn(tab, main, "document.title"),
    ).pipe(Effect.timeoutOption(TITLE_WITHIN_MS), Effect.option, Effect.map(Option.flatten))
    const title = Option.getOrUndefined(told)
    return typeof title === "string" && title !== "" ? title : page.title()
  })

  const status = Effect.fnUntraced(function* (tab: TabId, before: number): Effect.fn.Return<PageStatus, ControlError> {
    const control = yield* tabs.controlOf(tab)
    const { page, dialog } = control
    const navigated = control.navigations !== before
    const title = navigated && dialog === null ? yield* titleOf(tab, control) : page.title()
    const told = dialog && (yield* dialog.told)
    return { tab, url: page.url(), title, loading: page.isLoading(), navigated, dialog: told }
  })

  /** On a busy machine the browser hears late that a page leaves, but no later than what the page answers afterwards. */
  const hearFrom = (tab: TabId) =>
    Effect.ignore(Effect.flatMap(frames.mainFrame(tab), (main) => frames.evaluateIn(tab, main, "0")))

  /** Never fails: a page that has gone has settled too. */
  const settle = Effect.fnUntraced(function* (tab: TabId, timeoutMs: number) {
    yield* Effect.sleep(SETTLE_MS)
    const end = (yield* Clock.currentTimeMillis) + timeoutMs
    if (timeoutMs > 0) yield* Effect.timeoutOption(hearFrom(tab), timeoutMs)
    while ((yield* Clock.currentTimeMillis) < end) {
      const control = yield* Effect.option(tabs.controlOf(tab))
      if (control._tag === "None" || !control.value.page.isLoading() || control.value.dialog !== null) return
      yield* Effect.sleep(CHECK_MS)
    }
  })

  /** Runs only on pages of that origin: the page may be on its way elsewhere. */
  const evaluate = (tab: TabId, expression: string, origin: string): Effect.Effect<string, ControlError> =>
    Effect.tap(tabs.clientOf(tab), ({ control, client }) => choosers.holdChoosers(control, client)).pipe(
      Effect.tap(frames.noteAct(tab)),
      Effect.flatMap(({ control }) =>
        control.page
          .run(
            `if (location.origin !== ${JSON.stringify(origin)}) throw new Error("${ELSEWHERE}");\n${expression}`,
            true,
          )
          .pipe(
            Effect.mapError(({ cause }) => {
              const message = cause instanceof Error ? cause.message : String(cause)
              if (message.includes(ELSEWHERE)) return fail("NotAvailable", ELSEWHERE)
              return NOT_PLAIN.test(message) ? noJson(message) : fail("PageError", message)
            }),
            (running) => tabs.endingScripts(control, running),
          ),
      ),
      Effect.flatMap(evaluatedJson),
    )

  /** `before` hears of the frames around the dialog; its failure leaves that open. */
  const dialog = Effect.fnUntraced(function* (
    tab: TabId,
    accept: boolean,
    text: string | null,
    before: (urls: ReadonlyArray<string>) => Effect.Effect<void, ControlError>,
  ) {
    const { control, client } = yield* tabs.clientOf(tab)
    const { dialog } = control
    if (dialog !== null) yield* Effect.raceFirst(before(dialog.urls), untilDialog(control, dialog))
    if (dialog === null || control.dialog !== dialog) return yield* fail("NoDialog", "No dialog is open")
    const answer = text === null ? { accept } : { accept, promptText: text }
    yield* send(client, "Page.handleJavaScriptDialog", answer)
    control.dialog = null
  })

  const frameUrlsOf = Effect.fnUntraced(function* (tab: TabId, input: string) {
    return yield* frames.urlsAround(tab, yield* frames.frameOf(tab, yield* frames.refOf(input)))
  })

  return {
    attach: (tab: TabId) => Effect.asVoid(tabs.clientOf(tab)),
    navigations: tabs.navigations,
    forget: tabs.forget,
    status,
    settle,
    wait: makeWaiting(tabs, frames),
    evaluate,
    dialog,
    frameUrlsOf,
    refuseChooser: choosers.refuseChooser,
    untilDialog: (tab: TabId) => Effect.flatMap(tabs.controlOf(tab), untilDialog),
    /** As the page's own scripts know it. */
    originOf: (tab: TabId) =>
      Effect.flatMap(frames.mainFrame(tab), (main) =>
        Effect.map(frames.evaluateIn(tab, main, "location.origin"), String),
      ),
    pageUrlOf: (tab: TabId) => Effect.flatMap(frames.mainFrame(tab), (main) => frames.addressOf(tab, main)),
    ...makeReading(tabs, frames, mayRead),
    ...acting,
    ...makeForms(frames, acting),
  }
}
