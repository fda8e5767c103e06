/*
 * Polls a tab until the asked conditions hold together in one round, or fails with Timeout. A
 * round asks the main frame's script about the texts, lets the text of a PDF answer instead where
 * there is one, and then looks for the ref. Nothing is kept between rounds, so a text that showed
 * and went again before the ref appeared doesn't count.
 */
import { type ControlError, fail } from "@ferrune/control"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Frames } from "./frames.ts"
import { Checked } from "./page-answers.ts"
import type { Tabs } from "./tabs.ts"

const CHECK_MS = 100

interface WaitCondition {
  readonly text: string | null
  readonly textGone: string | null
  readonly ref: string | null
  readonly load: boolean
}

/**
 * Makes texts comparable whatever their case and line breaks: "Total\n  Due" becomes "total due".
 */
const onOneLine = (text: string): string => text.replace(/\s+/g, " ").toLowerCase()

const conditionsOf = ({ text, textGone, ref, load }: WaitCondition): string =>
  [
    text !== null && `the text ${JSON.stringify(text)} to show`,
    textGone !== null && `the text ${JSON.stringify(textGone)} to go`,
    ref !== null && `${ref} to be visible`,
    load && "the page to load",
  ]
    .filter(Boolean)
    .join(" and ")

/** Waits for what pages are expected to show. */
export const makeWaiting = (tabs: Tabs, frames: Frames) => {
  /** A PDF breaks its lines wherever they are full. Nothing for other pages. */
  const checkPdf = Effect.fnUntraced(function* (tab: TabId, { text, textGone }: WaitCondition) {
    const { page } = yield* tabs.controlOf(tab)
    // Without a text to look for, the PDF is not read and has no say.
    const said = text === null && textGone === null ? undefined : yield* page.pdfText ?? Effect.undefined
    if (said === undefined) return undefined
    const holds = (part: string) => onOneLine(said).includes(onOneLine(part))
    return (text === null || holds(text)) && (textGone === null || !holds(textGone))
  })

  const check = Effect.fnUntraced(function* (tab: TabId, until: WaitCondition, timeoutMs: number) {
    const { text, textGone, ref } = until
    const main = yield* frames.mainFrame(tab)
    const inPage = yield* frames.script(tab, main, { op: "check", text, textGone, ref: null }, Checked, timeoutMs)
    const inPdf = yield* Effect.catchTag(checkPdf(tab, until), "ScriptFailed", () => Effect.succeed(false))
    // A PDF's false counts as an answer too: only undefined falls back to what the page's script
    // found.
    const done = inPdf ?? inPage.done
    if (!done || ref === null) return done
    const shown = yield* frames.onRef(tab, { op: "check", text: null, textGone: null, ref }, Checked, timeoutMs)
    return shown.done
  })

  const fulfilled = Effect.fnUntraced(function* (
    tab: TabId,
    until: WaitCondition,
    timeoutMs: number,
  ): Effect.fn.Return<void, ControlError> {
    // Has no end of its own and relies on the caller's timeout.
    for (;;) {
      const { page } = yield* tabs.controlOf(tab)
      // A stale ref or a page error means not yet, since a later round may find the page ready.
      // Other errors end the wait.
      const isDone = yield* check(tab, until, timeoutMs).pipe(
        Effect.catchIf(
          ({ reason }) => reason === "StaleRef" || reason === "PageError",
          () => Effect.succeed(false),
        ),
      )
      if (isDone && !(until.load && page.isLoading())) return
      yield* Effect.sleep(CHECK_MS)
    }
  })

  return Effect.fnUntraced(function* (tab: TabId, asked: WaitCondition, timeoutMs: number) {
    // The ref is resolved once, before the clock starts, so a bad one fails at once.
    const until = { ...asked, ref: asked.ref === null ? null : yield* frames.refOf(asked.ref) }
    const late = fail("Timeout", `Still waiting after ${timeoutMs}ms for ${conditionsOf(until)}`)
    yield* Effect.timeoutOrElse(fulfilled(tab, until, timeoutMs), {
      duration: timeoutMs,
      orElse: () => Effect.fail(late),
    })
  })
}
