/*
 * Speaks the DevTools protocol for the driver: sends commands, turns their failures into
 * ControlError, and checks the shape of what comes back. `send` maps failures through `answerOf`,
 * and `decode` turns an untyped answer into a typed value. `pictureFrame` joins both, with
 * staggered tries and one time limit around them.
 */
import { type ControlError, fail } from "@ferrune/control"
import type { DevToolsClient, DevToolsFailed, Page } from "@ferrune/engine"
import { Effect, Schema } from "effect"

const CAPTURE_TRY_MS = 3_000
const CAPTURE_TRIES = 3

/** What is read of Chromium's answers and events. */
export const LayoutMetrics = Schema.Struct({
  cssContentSize: Schema.Struct({ width: Schema.Finite, height: Schema.Finite }),
  cssVisualViewport: Schema.Struct({
    pageX: Schema.Finite,
    pageY: Schema.Finite,
    clientWidth: Schema.Finite,
    clientHeight: Schema.Finite,
    zoom: Schema.optionalKey(Schema.Finite),
  }),
})
export const Screenshot = Schema.Struct({ data: Schema.Uint8ArrayFromBase64 })
export const ChooserOpened = Schema.Struct({ frameId: Schema.String, backendNodeId: Schema.Int })
export const DialogOpening = Schema.Struct({
  type: Schema.String,
  message: Schema.String,
  frameId: Schema.optional(Schema.String),
})

/**
 * The method is cut from the front of the message, as it is named anyway: "Page.x: gone" becomes
 * "Page.x failed: gone".
 */
const failureOf = ({ method, message }: DevToolsFailed): ControlError =>
  message.endsWith("the page has crashed")
    ? fail("PageError", "The page has crashed: reload it with tab_history")
    : fail("PageError", `${method} failed: ${message.replace(`${method}: `, "")}`)

export const answerOf = <Value>(work: Effect.Effect<Value, DevToolsFailed>): Effect.Effect<Value, ControlError> =>
  Effect.mapError(work, failureOf)

export const send = (client: DevToolsClient, method: string, params: object = {}) =>
  answerOf(client.send(method, params))

/**
 * Details of the mismatch are dropped; `what` is all that tells where the answer came from.
 */
export const decode = <Value, Encoded>(
  record: Schema.Codec<Value, Encoded>,
  answer: unknown,
  what: string,
): Effect.Effect<Value, ControlError> =>
  Schema.decodeUnknownEffect(record)(answer).pipe(
    Effect.mapError(() => fail("PageError", `Unexpected answer from ${what}`)),
  )

/** Also pictures pages that no window shows: they are drawn anew for it. A try that takes long goes on beside the next. */
export const pictureFrame = (
  page: Page,
  client: DevToolsClient,
  params: object,
  what: string,
  tryMs = CAPTURE_TRY_MS,
): Effect.Effect<Uint8Array, ControlError> => {
  // Suspended, so that each try invalidates the page when it starts, and not once when the list of
  // tries is built.
  const take = Effect.suspend(() => {
    page.invalidate()
    return send(client, "Page.captureScreenshot", params)
  })
  // With the default of 3,000 ms the tries start after 0, 3,000 and 6,000 ms, and the limit below
  // ends them all at 9,000 ms.
  const tries = Array.from({ length: CAPTURE_TRIES }, (_, index) => Effect.delay(take, index * tryMs))
  // The first try to end decides, even by failing: an error from the browser is reported at once
  // and the later tries are dropped.
  return Effect.raceAllFirst(tries).pipe(
    Effect.timeoutOrElse({
      duration: CAPTURE_TRIES * tryMs,
      orElse: () => Effect.fail(fail("Timeout", `${what} drew no frame to picture`)),
    }),
    Effect.flatMap((answer) => decode(Screenshot, answer, "Page.captureScreenshot")),
    Effect.map(({ data }) => data),
  )
}
