import { type ControlError, fail } from "@ferrune/control"
import type { DevToolsClient, Page } from "@ferrune/engine"
import { Effect, Schema } from "effect"

const CAPTURE_TRY_MS = 3_000
const CAPTURE_TRIES = 3

/** What is read of Chromium's answers and events. */
export const FrameTree = Schema.Struct({ frameTree: Schema.Struct({ frame: Schema.Struct({ id: Schema.String }) }) })
export const World = Schema.Struct({ executionContextId: Schema.Int })
export const Evaluated = Schema.Struct({
  result: Schema.Struct({ objectId: Schema.optionalKey(Schema.String), value: Schema.optionalKey(Schema.Unknown) }),
  exceptionDetails: Schema.optionalKey(
    Schema.Struct({
      text: Schema.String,
      exception: Schema.optionalKey(Schema.Struct({ description: Schema.optionalKey(Schema.String) })),
    }),
  ),
})
export const Described = Schema.Struct({ node: Schema.Struct({ frameId: Schema.optionalKey(Schema.String) }) })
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
export const AttachedToTarget = Schema.Struct({
  sessionId: Schema.String,
  targetInfo: Schema.Struct({ targetId: Schema.String, type: Schema.String }),
})
export const DetachedFromTarget = Schema.Struct({ sessionId: Schema.String })
export const ChooserOpened = Schema.Struct({ frameId: Schema.String, backendNodeId: Schema.Int })
export const Resolved = Schema.Struct({ object: Schema.Struct({ objectId: Schema.String }) })
export const DialogOpening = Schema.Struct({ type: Schema.String, message: Schema.String })

const failureOf = (method: string, message: string): ControlError =>
  message.endsWith("the page has crashed")
    ? fail("PageError", "The page has crashed: reload it with tab_history")
    : fail("PageError", `${method} failed: ${message.replace(`${method}: `, "")}`)

export const send = (client: DevToolsClient, method: string, params: object = {}, session?: string) =>
  client.send(method, params, session).pipe(Effect.mapError(({ message }) => failureOf(method, message)))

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
  const take = Effect.suspend(() => {
    page.invalidate()
    return send(client, "Page.captureScreenshot", params)
  })
  const tries = Array.from({ length: CAPTURE_TRIES }, (_, index) => Effect.delay(take, index * tryMs))
  return Effect.raceAllFirst(tries).pipe(
    Effect.timeoutOrElse({
      duration: CAPTURE_TRIES * tryMs,
      orElse: () => Effect.fail(fail("Timeout", `${what} drew no frame to picture`)),
    }),
    Effect.flatMap((answer) => decode(Screenshot, answer, "Page.captureScreenshot")),
    Effect.map(({ data }) => data),
  )
}
