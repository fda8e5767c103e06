import { type ControlError, fail, parseRef, staleRef } from "@ferrune/control"
import type { TabId } from "@ferrune/protocol"
import { Effect, Schedule, Schema } from "effect"
import { inTime } from "./in-time.ts"
import { Address, type Box, PageFailure, type PageRequest, ThroughFrame } from "./page-request.ts"
import { lookupExpression, requestExpression } from "./page-script.ts"
import { Described, decode, Evaluated, FrameTree, send, World } from "./protocol.ts"
import { type DriverFrame, frameOfRef, type TabControl, type Tabs } from "./tabs.ts"

const WORLD = "vesk"
const CONTEXT_TRIES = 3
/** Chromium's words for what went with its document, or with the connection. */
const LOST_WORLD = /Cannot find context|Could not find object/
/** The protocol tells of a frame's own process a moment after the frame. */
const SESSION_TRIES = 5
const SESSION_RETRY_MS = 40

const decodeFailure = Schema.decodeUnknownOption(PageFailure)

export const orFail = <Value>(value: Value | ControlError): Effect.Effect<Value, ControlError> =>
  (value as { _tag?: string } | undefined)?._tag === "ControlError"
    ? Effect.fail(value as ControlError)
    : Effect.succeed(value as Value)

const DIALOG_CHECK_MS = 50

/** Settles when the tab has a dialog. Whatever led to it gets no answer until the dialog is closed. */
export const untilDialog = (control: TabControl): Effect.Effect<void> =>
  Effect.suspend(() => (control.dialog === null ? Effect.delay(untilDialog(control), DIALOG_CHECK_MS) : Effect.void))

const refuseDialog = (control: TabControl): Effect.Effect<never, ControlError> =>
  Effect.suspend(() =>
    Effect.fail(fail("DialogOpen", `A dialog is open (${control.dialog}): answer it with dialog first`)),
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

export type Frames = ReturnType<typeof makeFrames>

/** Runs the page script in the frames of driven tabs. */
export const makeFrames = (tabs: Tabs) => {
  const sessionOf = (control: TabControl, frame: DriverFrame): string | undefined =>
    control.sessions.get(frame.id) ?? (frame.parent ? sessionOf(control, frame.parent.frame) : undefined)

  const cdp = Effect.fnUntraced(function* <Value, Encoded>(
    tab: TabId,
    method: string,
    params: object,
    record: Schema.Codec<Value, Encoded>,
  ) {
    const { control, client } = yield* tabs.clientOf(tab)
    return yield* decode(record, yield* inTime(unlessDialog(control, send(client, method, params))), method)
  })

  const inFrame = Effect.fnUntraced(function* (tab: TabId, frame: DriverFrame, method: string, params: object) {
    const { control, client } = yield* tabs.clientOf(tab)
    return yield* send(client, method, params, sessionOf(control, frame))
  })

  const mainFrame = Effect.fnUntraced(function* (tab: TabId) {
    const { control } = yield* tabs.clientOf(tab)
    if (control.main) return control.main
    const { frameTree } = yield* cdp(tab, "Page.getFrameTree", {}, FrameTree)
    const main: DriverFrame = { id: frameTree.frame.id, parent: null }
    control.main = main
    return main
  })

  const worldOf = (tab: TabId, frame: DriverFrame) =>
    inFrame(tab, frame, "Page.createIsolatedWorld", { frameId: frame.id, worldName: WORLD }).pipe(
      Effect.flatMap((answer) => decode(World, answer, "Page.createIsolatedWorld")),
      Effect.mapError((error) =>
        frame.parent === null || error.reason !== "PageError"
          ? error
          : fail("StaleRef", "The frame this ref is in has gone from the page: take a new snapshot"),
      ),
    )

  /**
   * The global object of our script's world. When the page changes its process, the world's number may become that of the page's
   * own scripts, which must not read what an agent types: our world has another number then. The object is never another's.
   */
  const enterWorld = Effect.fnUntraced(function* (tab: TabId, frame: DriverFrame) {
    const { executionContextId: contextId } = yield* worldOf(tab, frame)
    const found = yield* inFrame(tab, frame, "Runtime.evaluate", { expression: "globalThis", contextId })
    const { executionContextId } = yield* worldOf(tab, frame)
    if (executionContextId !== contextId) return yield* fail("PageError", "Cannot find context: the page has moved on")
    return (yield* decode(Evaluated, found, "the page")).result.objectId
  })

  const globals = new WeakMap<DriverFrame, string>()

  const inWorld = Effect.fnUntraced(function* (tab: TabId, frame: DriverFrame, call: object) {
    const objectId = globals.get(frame) ?? (yield* enterWorld(tab, frame))
    if (objectId !== undefined) globals.set(frame, objectId)
    const called = inFrame(tab, frame, "Runtime.callFunctionOn", { objectId, ...call })
    return yield* Effect.tapError(called, () => Effect.sync(() => globals.delete(frame)))
  })

  const evaluateOnce = Effect.fnUntraced(function* (
    tab: TabId,
    frame: DriverFrame,
    expression: string,
    returnByValue: boolean,
  ) {
    const call = { functionDeclaration: `() => (${expression})`, returnByValue, awaitPromise: true }
    const answer = yield* inWorld(tab, frame, call)
    const { result, exceptionDetails } = yield* decode(Evaluated, answer, "the page")
    if (exceptionDetails === undefined) return result
    const { text, exception } = exceptionDetails
    return yield* fail("PageError", `The page script failed: ${exception?.description ?? text}`)
  })

  const evaluateIn = (tab: TabId, frame: DriverFrame, expression: string, byValue = true) =>
    Effect.flatMap(tabs.controlOf(tab), (control) =>
      unlessDialog(control, evaluateOnce(tab, frame, expression, byValue)),
    ).pipe(
      Effect.retry({
        times: CONTEXT_TRIES - 1,
        while: ({ reason, message }) => reason === "PageError" && LOST_WORLD.test(message),
      }),
      inTime,
    )

  const script = Effect.fnUntraced(function* <Value, Encoded>(
    tab: TabId,
    frame: DriverFrame,
    request: PageRequest,
    record: Schema.Codec<Value, Encoded>,
  ) {
    const { value } = yield* evaluateIn(tab, frame, requestExpression(request))
    const answer = typeof value === "string" ? (JSON.parse(value) as unknown) : undefined
    const failure = decodeFailure(answer)
    if (failure._tag === "Some") return yield* fail(failure.value.reason, failure.value.message)
    return yield* decode(record, answer, "the page")
  })

  const frameOf = Effect.fnUntraced(function* (tab: TabId, ref: string) {
    const frame = frameOfRef(yield* tabs.controlOf(tab), ref)
    return frame ?? (yield* staleRef(ref))
  })

  const onRef = <Value, Encoded>(
    tab: TabId,
    request: PageRequest & { readonly ref: string },
    record: Schema.Codec<Value, Encoded>,
  ) => Effect.flatMap(frameOf(tab, request.ref), (frame) => script(tab, frame, request, record))

  /** A handle to what the script knows by this key, for as long as the caller uses it. A page that hangs keeps nobody. */
  const withElement = <Value>(
    tab: TabId,
    frame: DriverFrame,
    table: "byRef" | "frames",
    key: string,
    use: (objectId: string) => Effect.Effect<Value, ControlError>,
  ): Effect.Effect<Value | undefined, ControlError> =>
    Effect.flatMap(evaluateIn(tab, frame, lookupExpression(table, key), false), ({ objectId }) => {
      if (objectId === undefined) return Effect.undefined
      const release = Effect.ignore(inFrame(tab, frame, "Runtime.releaseObject", { objectId }))
      return Effect.ensuring(
        use(objectId),
        Effect.sync(() => tabs.runFork(release)),
      )
    })

  const childFrame = Effect.fnUntraced(function* (tab: TabId, parent: DriverFrame, token: string) {
    const described = yield* withElement(tab, parent, "frames", token, (objectId) =>
      inFrame(tab, parent, "DOM.describeNode", { objectId }).pipe(
        Effect.flatMap((answer) => decode(Described, answer, "DOM.describeNode")),
      ),
    )
    if (described === undefined) return yield* fail("PageError", "The frame has gone from the page")
    const id = described.node.frameId
    if (id === undefined) return yield* fail("PageError", "The iframe has no document yet")
    const frame: DriverFrame = { id, parent: { frame: parent, token } }
    yield* Effect.retry(worldOf(tab, frame), { times: SESSION_TRIES, schedule: Schedule.spaced(SESSION_RETRY_MS) })
    return frame
  })

  /** Carries a point of a frame up to the page's own viewport. */
  const toTop = Effect.fnUntraced(function* (
    tab: TabId,
    frame: DriverFrame,
    start: Pick<typeof Box.Type, "x" | "y" | "scrollX" | "scrollY">,
    hit: boolean,
  ) {
    let point = { ...start, moved: false }
    for (let at = frame; at.parent !== null; at = at.parent.frame) {
      const { x, y } = point
      const request = { op: "throughFrame", token: at.parent.token, x, y, hit } as const
      const next = yield* script(tab, at.parent.frame, request, ThroughFrame)
      point = { ...next, moved: next.moved || point.moved }
    }
    return point
  })

  const refOf = (input: string): Effect.Effect<string, ControlError> => orFail(parseRef(input))

  const addressOf = (tab: TabId, frame: DriverFrame) =>
    Effect.map(script(tab, frame, { op: "address" }, Address), ({ address }) => address)

  /** The addresses of the frame and of those around it, without the page's. */
  const urlsAround = Effect.fnUntraced(function* (tab: TabId, inner: DriverFrame) {
    const urls: Array<string> = []
    for (let frame = inner; frame.parent !== null; frame = frame.parent.frame) urls.push(yield* addressOf(tab, frame))
    return urls
  })

  return {
    addressOf,
    urlsAround,
    cdp,
    inFrame,
    mainFrame,
    worldOf,
    evaluateIn,
    script,
    frameOf,
    onRef,
    withElement,
    childFrame,
    toTop,
    refOf,
  }
}
