/*
 * Gives agents one object for reading and driving tabs. The tabs, frames and acting parts are
 * built in that order, each on those before it, and they share one `tabs`, so a change such as a
 * cleared dialog is seen by them all. `settle` and `wait` poll against the clock, while the other
 * operations here run once and pass on their failures as a `ControlError`.
 */
import { type ControlError, fail, type PageStatus } from "@ferrune/control"
import type { TabId } from "@ferrune/protocol"
import { Clock, Effect, Schema } from "effect"
import { makeActing } from "./acting.ts"
import { makeForms } from "./forms.ts"
import { makeFrames } from "./frames.ts"
import { Checked } from "./page-request.ts"
import { decode, send } from "./protocol.ts"
import { makeReading } from "./reading.ts"
import { type DriverFrame, makeTabs, type TabsOptions } from "./tabs.ts"

export { DEFAULT_TIMEOUT_MS } from "./frames.ts"

const SETTLE_MS = 150
const CHECK_MS = 100

export interface WaitCondition {
  readonly text: string | null
  readonly textGone: string | null
  readonly ref: string | null
  readonly load: boolean
}

export type PageDriver = ReturnType<typeof makePages>

const conditionsOf = ({ text, textGone, ref, load }: WaitCondition): string =>
  [
    text !== null && `the text ${JSON.stringify(text)} to show`,
    textGone !== null && `the text ${JSON.stringify(textGone)} to go`,
    ref !== null && `${ref} to be visible`,
    load && "the page to load",
  ]
    .filter(Boolean)
    .join(" and ")

/** What a script's result is as JSON text, which not everything can be. */
const evaluatedJson = (value: unknown): Effect.Effect<string, ControlError> =>
  Effect.try({
    // `JSON.stringify` gives undefined for a function or for undefined itself, which becomes the
    // text `undefined`. A cycle or a bigint makes it throw, which ends as a `PageError`.
    try: () => JSON.stringify(value) ?? "undefined",
    catch: (cause) => {
      // Only the first line is kept, since the message about a cycle goes on for several lines to
      // describe it.
      const reason = cause instanceof Error ? cause.message.split("\n")[0] : String(cause)
      return fail("PageError", `The script's result cannot be sent as JSON (${reason}): return a plain value`)
    },
  })

/** Reads and drives pages for agents. */
export const makePages = (options: TabsOptions) => {
  const tabs = makeTabs(options)
  const frames = makeFrames(tabs)
  const acting = makeActing(tabs, frames)

  // `before` is the count that the caller took earlier: with 3 then and 4 now, `navigated` is
  // true.
  const status = (tab: TabId, before: number): Effect.Effect<PageStatus, ControlError> =>
    Effect.map(tabs.controlOf(tab), ({ page, navigations, dialog }) => ({
      tab,
      url: page.url(),
      title: page.title(),
      loading: page.isLoading(),
      navigated: navigations !== before,
      dialog,
    }))

  /** Never fails: a page that has gone has settled too. */
  const settle = Effect.fnUntraced(function* (tab: TabId, timeoutMs: number) {
    // Gives a load that an action has set off time to begin. Without this pause, a page that isn't
    // loading yet would pass for settled.
    yield* Effect.sleep(SETTLE_MS)
    // Counted from after the pause, so a timeout of 1000 can take about 1150 ms in all.
    const end = (yield* Clock.currentTimeMillis) + timeoutMs
    while ((yield* Clock.currentTimeMillis) < end) {
      const control = yield* Effect.option(tabs.controlOf(tab))
      // An open dialog ends the wait too, since the page may not go on until somebody answers it.
      if (control._tag === "None" || !control.value.page.isLoading() || control.value.dialog !== null) return
      yield* Effect.sleep(CHECK_MS)
    }
  })

  const check = Effect.fnUntraced(function* (tab: TabId, { text, textGone, ref }: WaitCondition) {
    const main = yield* frames.mainFrame(tab)
    // The texts are looked for in the main frame. The ref is kept out of this request, because its
    // element may lie in another frame and is asked about there, below.
    const { done } = yield* frames.script(tab, main, { op: "check", text, textGone, ref: null }, Checked)
    // While the texts aren't as wanted, the element isn't asked about at all.
    if (!done || ref === null) return done
    const shown = yield* frames.onRef(tab, { op: "check", text: null, textGone: null, ref }, Checked)
    return shown.done
  })

  const wait = Effect.fnUntraced(function* (tab: TabId, asked: WaitCondition, timeoutMs: number) {
    const end = (yield* Clock.currentTimeMillis) + timeoutMs
    // Resolved once and outside the loop, so a ref that can't be resolved fails at once and isn't
    // retried until the time is up.
    const until = { ...asked, ref: asked.ref === null ? null : yield* frames.refOf(asked.ref) }
    // With a timeout of 0 the loop never runs, and the result is `Timeout` without a single check.
    while ((yield* Clock.currentTimeMillis) < end) {
      // Outside the catch below: a tab that has gone ends the wait with its own error.
      const { page } = yield* tabs.controlOf(tab)
      // A stale ref or a page error counts as not yet, since a page that is navigating can cause
      // both and a later check may succeed. Other errors end the wait.
      const isDone = yield* check(tab, until).pipe(
        Effect.catchIf(
          ({ reason }) => reason === "StaleRef" || reason === "PageError",
          () => Effect.succeed(false),
        ),
      )
      // Loading matters only if it was asked for; a text can be found while the page still loads.
      if (isDone && !(until.load && page.isLoading())) return
      yield* Effect.sleep(CHECK_MS)
    }
    return yield* fail("Timeout", `Still waiting after ${timeoutMs}ms for ${conditionsOf(until)}`)
  })

  /** A script that is given up would go on in the page, which would answer nobody any more. */
  const evaluate = (tab: TabId, expression: string): Effect.Effect<string, ControlError> =>
    Effect.flatMap(tabs.clientOf(tab), ({ control, client }) =>
      control.page.run(expression, true).pipe(
        Effect.mapError(({ cause }) => fail("PageError", cause instanceof Error ? cause.message : String(cause))),
        Effect.onInterrupt(() => Effect.ignore(send(client, "Runtime.terminateExecution"))),
      ),
    ).pipe(Effect.flatMap(evaluatedJson))

  const dialog = Effect.fnUntraced(function* (tab: TabId, accept: boolean, text: string | null) {
    if ((yield* tabs.controlOf(tab)).dialog === null) return yield* fail("NoDialog", "No dialog is open")
    const { control, client } = yield* tabs.clientOf(tab)
    // Without a text the field is left out, which is not the same as answering a prompt with an
    // empty one.
    const answer = text === null ? { accept } : { accept, promptText: text }
    yield* send(client, "Page.handleJavaScriptDialog", answer)
    // Cleared only once the answer has been sent. If sending fails, the dialog still counts as
    // open and can be answered again.
    control.dialog = null
  })

  /** What a document without an address of its own can see belongs to whoever made it. */
  const addressOf = (tab: TabId, frame: DriverFrame) =>
    frames
      .evaluateIn(tab, frame, 'location.protocol === "about:" ? origin : location.href')
      .pipe(Effect.flatMap(({ value }) => decode(Schema.String, value, `frame ${frame.id}`)))

  /** The addresses of the frames that hold the element, from its own outwards, without the page's. */
  const frameUrlsOf = Effect.fnUntraced(function* (tab: TabId, input: string) {
    const urls: Array<string> = []
    let frame = yield* frames.frameOf(tab, yield* frames.refOf(input))
    // Climbs until it reaches the frame without a parent, which is the page itself. For an element
    // in B, which lies in A, this gives B's address and then A's; for one directly in the page, an
    // empty list.
    for (; frame.parent !== null; frame = frame.parent.frame) urls.push(yield* addressOf(tab, frame))
    return urls
  })

  return {
    attach: (tab: TabId) => Effect.asVoid(tabs.clientOf(tab)),
    navigations: tabs.navigations,
    forget: tabs.forget,
    status,
    settle,
    wait,
    evaluate,
    dialog,
    frameUrlsOf,
    // Asks the document itself, unlike `status`, so a page on `about:blank` gives its origin
    // instead of that address.
    pageUrlOf: (tab: TabId) => Effect.flatMap(frames.mainFrame(tab), (main) => addressOf(tab, main)),
    ...makeReading(tabs, frames),
    ...acting,
    ...makeForms(frames, acting),
  }
}
