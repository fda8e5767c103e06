/*
 * Sends requests to the page script in the right frame of a driven tab, and decodes what comes
 * back. `onRef` finds the frame of a ref and passes it to `script`, which evaluates through
 * `inFrame`; there the work races against an opening dialog and a time limit. Frames from
 * `childFrame` link to their parent, and `toTop` and `urlsAround` follow these links up to the
 * main frame, whose parent is null. Whether a dialog is open is read from the tab's `TabControl`,
 * which is polled.
 */
import { type ControlError, fail, parseRef, staleRef } from "@ferrune/control"
import type { DevToolsFailed } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect, Schema } from "effect"
import { inTime } from "./in-time.ts"
import { Address, type Box, PageFailure, ThroughFrame } from "./page-answers.ts"
import { lookupExpression, requestExpression } from "./page-script.ts"
import { answerOf, decode, LayoutMetrics, send } from "./protocol.ts"
import type { PageRequest } from "./shared/page-request.ts"
import { type DriverFrame, frameOfRef, type TabControl, type Tabs } from "./tabs.ts"

/**
 * Takes the place of a plain PageError in `inFrame` when a child frame no longer has a document.
 */
const GONE = fail("StaleRef", "The frame this ref is in has gone from the page: take a new snapshot")

const decodeFailure = Schema.decodeUnknownOption(PageFailure)

/**
 * Moves a `ControlError` that was returned as a value into the failure channel. It goes by `_tag`
 * alone, and null or undefined passes as an ordinary value.
 */
export const orFail = <Value>(value: Value | ControlError): Effect.Effect<Value, ControlError> =>
  (value as { _tag?: string } | undefined)?._tag === "ControlError"
    ? Effect.fail(value as ControlError)
    : Effect.succeed(value as Value)

/**
 * The pause between two looks at the dialog, and so about how late a new one may be noticed.
 */
const DIALOG_CHECK_MS = 50

/** Settles when another dialog than the last one is open, or none any more. What led to a dialog has no answer before it closes. */
export const untilDialog = (control: TabControl, last: TabControl["dialog"] = null): Effect.Effect<void> =>
  Effect.suspend(() =>
    control.dialog === last ? Effect.delay(untilDialog(control, last), DIALOG_CHECK_MS) : Effect.void,
  )

/**
 * The dialog is read when this runs, not when it is built: `unlessDialog` builds it while none is
 * open yet, and runs it once one is.
 */
const refuseDialog = (control: TabControl): Effect.Effect<never, ControlError> =>
  Effect.flatMap(
    Effect.suspend(() => control.dialog?.told ?? Effect.succeed(null)),
    (told) => Effect.fail(fail("DialogOpen", `A dialog is open (${told}): answer it with dialog first`)),
  )

/** For what has no answer while a dialog is open. */
export const unlessDialog = <Value>(
  control: TabControl,
  work: Effect.Effect<Value, ControlError>,
): Effect.Effect<Value, ControlError> =>
  Effect.suspend(() =>
    control.dialog === null
      ? Effect.raceFirst(work, Effect.andThen(untilDialog(control), refuseDialog(control)))
      : refuseDialog(control),
  )

/** What the page can't tell from its user's doing. */
const ACTS: ReadonlySet<PageRequest["op"]> = new Set(["focus", "insertText", "selectOptions", "setValue"])

export type Frames = ReturnType<typeof makeFrames>

/** Runs the page script in the frames of driven tabs. */
export const makeFrames = (tabs: Tabs) => {
  // Asks the client directly and not through `inFrame`, so it needs its own dialog check and time
  // limit.
  const layoutOf = Effect.fnUntraced(function* (tab: TabId) {
    const { control, client } = yield* tabs.clientOf(tab)
    const asked = inTime(unlessDialog(control, send(client, "Page.getLayoutMetrics")))
    return yield* decode(LayoutMetrics, yield* asked, "Page.getLayoutMetrics")
  })

  // The null parent marks the top, where every walk up the frames ends.
  const mainFrame = Effect.fnUntraced(function* (tab: TabId): Effect.fn.Return<DriverFrame, ControlError> {
    const frame = (yield* tabs.clientOf(tab)).client.mainFrame()
    return frame ? { ...frame, parent: null } : yield* fail("PageError", "The page has no document")
  })

  /** For what is asked of a frame, which gets no answer while a dialog is open. */
  const inFrame = <Value>(
    tab: TabId,
    frame: DriverFrame,
    work: Effect.Effect<Value, DevToolsFailed>,
    timeoutMs?: number,
  ): Effect.Effect<Value, ControlError> =>
    Effect.flatMap(tabs.clientOf(tab), ({ control }) => unlessDialog(control, answerOf(work))).pipe(
      Effect.mapError((error) =>
        frame.parent !== null && frame.document() === undefined && error.reason === "PageError" ? GONE : error,
      ),
      (answered) => inTime(answered, timeoutMs),
    )

  const evaluateIn = (tab: TabId, frame: DriverFrame, expression: string, timeoutMs?: number) =>
    inFrame(tab, frame, frame.run(expression), timeoutMs)

  const noteAct = (tab: TabId) => Effect.map(tabs.controlOf(tab), ({ page }) => page.noteProgram?.())

  const script = Effect.fnUntraced(function* <Value, Encoded>(
    tab: TabId,
    frame: DriverFrame,
    request: PageRequest,
    record: Schema.Codec<Value, Encoded>,
    timeoutMs?: number,
  ) {
    // Noted before the script runs, so that whatever the act sets off in the page comes after the
    // note.
    if (ACTS.has(request.op)) yield* noteAct(tab)
    const value = yield* evaluateIn(tab, frame, requestExpression(request), timeoutMs)
    // The page script answers in JSON text. Anything else becomes undefined, which is left for
    // `record` to accept or refuse.
    const answer = typeof value === "string" ? (JSON.parse(value) as unknown) : undefined
    // Tried before `record`, so that the caller gets the page's own reason and message rather than
    // a decoding error.
    const failure = decodeFailure(answer)
    if (failure._tag === "Some") return yield* fail(failure.value.reason, failure.value.message)
    return yield* decode(record, answer, "the page")
  })

  const frameOf = Effect.fnUntraced(function* (tab: TabId, ref: string) {
    const frame = frameOfRef(yield* tabs.controlOf(tab), ref)
    return frame ?? (yield* staleRef(ref))
  })

  // The ref serves twice: it picks the frame here, and the script in that frame finds the element
  // by it.
  const onRef = <Value, Encoded>(
    tab: TabId,
    request: PageRequest & { readonly ref: string },
    record: Schema.Codec<Value, Encoded>,
    timeoutMs?: number,
  ) => Effect.flatMap(frameOf(tab, request.ref), (frame) => script(tab, frame, request, record, timeoutMs))

  // The token is the parent document's name for the iframe element, so it is looked up in the
  // parent. It is kept in the link, as `toTop` needs it to ask the parent about the same iframe.
  const childFrame = Effect.fnUntraced(function* (tab: TabId, parent: DriverFrame, token: string) {
    const frame = yield* inFrame(tab, parent, parent.frameOf(lookupExpression("frames", token)))
    if (frame === undefined) return yield* fail("PageError", "The iframe has no document yet")
    return { ...frame, parent: { frame: parent, token } } satisfies DriverFrame
  })

  /** Carries a point of a frame up to the page's own viewport. */
  const toTop = Effect.fnUntraced(function* (
    tab: TabId,
    frame: DriverFrame,
    start: Pick<typeof Box.Type, "x" | "y" | "scrollX" | "scrollY">,
    hit: boolean,
  ) {
    let point = { ...start, moved: false }
    // Each step asks the parent to carry the point through its iframe. For a frame two levels
    // deep, the first step gives a point in the middle frame and the second one in the page; for
    // the main frame there is no step, and the start comes back unmoved.
    for (let at = frame; at.parent !== null; at = at.parent.frame) {
      const { x, y } = point
      const request = { op: "throughFrame", token: at.parent.token, x, y, hit } as const
      const next = yield* script(tab, at.parent.frame, request, ThroughFrame)
      // Once any step has moved the point, `moved` stays true up to the top.
      point = { ...next, moved: next.moved || point.moved }
    }
    return point
  })

  // Only parses the input. Whether the ref still leads to a frame shows later, in `frameOf`.
  const refOf = (input: string): Effect.Effect<string, ControlError> => orFail(parseRef(input))

  const addressOf = (tab: TabId, frame: DriverFrame) =>
    Effect.map(script(tab, frame, { op: "address" }, Address), ({ address }) => address)

  /** The addresses of the frame and of those around it, without the page's. */
  const urlsAround = Effect.fnUntraced(function* (tab: TabId, inner: DriverFrame) {
    // From the inside out: for a frame B within A within the page it gives B's address, then A's,
    // and for the main frame an empty list.
    const urls: Array<string> = []
    for (let frame = inner; frame.parent !== null; frame = frame.parent.frame) urls.push(yield* addressOf(tab, frame))
    return urls
  })

  return {
    addressOf,
    urlsAround,
    layoutOf,
    inFrame,
    mainFrame,
    evaluateIn,
    noteAct,
    script,
    frameOf,
    onRef,
    childFrame,
    toTop,
    refOf,
  }
}
