import { type ControlError, fail, type ImageFormat } from "@ferrune/control"
import { type Automation, type DevToolsEvent, forEachEvent, type Session } from "@ferrune/engine"
import { callOf } from "@ferrune/platform/script-call"
import { Effect, Schema } from "effect"
import { decode, pictureFrame, send } from "../driving/protocol.ts"
import { PICTURED_SCRIPT } from "./document-scripts.ts"

/** Chromium may never answer a page whose script never ends. */
const COMMAND_DEADLINE_MS = 30_000
const SIZE_DEADLINE_MS = 3_000
/** Large pictures take a slow machine seconds. */
const CAPTURE_TRY_MS = 15_000
/** Chromium magnifies a page no more and no less. */
export const [LEAST_ZOOM, MOST_ZOOM] = [0.25, 5] as const
const MAX_DETAIL = 300

export interface Size {
  readonly width: number
  readonly height: number
}

export interface Capture {
  readonly format: ImageFormat
  readonly quality?: number
  readonly fast?: boolean
  /** Makes the picture smaller. */
  readonly share?: number
}

const Evaluation = Schema.Struct({
  result: Schema.Struct({ value: Schema.optionalKey(Schema.Unknown) }),
  exceptionDetails: Schema.optionalKey(
    Schema.Struct({
      text: Schema.String,
      exception: Schema.optionalKey(Schema.Struct({ description: Schema.optionalKey(Schema.String) })),
    }),
  ),
})

/**
 * A hidden page of the session that is pictured over its protocol, for as long as the caller's scope lives. `purpose`
 * begins the sentence that says why there is none: "Cannot draw the shot".
 */
export const openPicturePage = Effect.fn("openPicturePage")(function* (
  automation: Automation | undefined,
  session: Session,
  first: Size,
  purpose: string,
) {
  if (automation === undefined) return yield* fail("NotAvailable", "This engine does not support automation")
  const { page, resize } = yield* automation.createOffscreenPage(session, first)
  yield* page.loadAndWait("about:blank")
  const client = page.devTools
  if (client === undefined) return yield* fail("NotAvailable", `${purpose}: the engine has no DevTools`)
  yield* client.attach.pipe(Effect.mapError(({ message }) => fail("NotAvailable", `${purpose}: ${message}`)))

  const command = (method: string, params: object = {}, deadline = COMMAND_DEADLINE_MS) =>
    send(client, method, params).pipe(
      Effect.timeoutOrElse({
        duration: deadline,
        orElse: () => Effect.fail(fail("Timeout", `The page did not answer ${method}`)),
      }),
    )

  /** Runs an expression and gives its value. The page's own failures are told as the drawing's. */
  const evaluate = Effect.fnUntraced(function* <Value, Encoded>(
    expression: string,
    answer: Schema.Codec<Value, Encoded>,
    deadline?: number,
    what = "the shot's page",
  ): Effect.fn.Return<Value, ControlError> {
    const params = { expression, awaitPromise: true, returnByValue: true }
    const raw = yield* command("Runtime.evaluate", params, deadline)
    const { result, exceptionDetails: failure } = yield* decode(Evaluation, raw, what)
    if (failure) {
      const detail = (failure.exception?.description ?? failure.text).slice(0, MAX_DETAIL)
      return yield* fail("PageError", `Drawing the shot failed: ${detail}`)
    }
    return yield* decode(answer, result.value, what)
  })

  /** The user can't see what such a page asks, and it stands still until it is answered. */
  const dismiss = (event: DevToolsEvent) => {
    if (event._tag === "Detached" || event.method !== "Page.javascriptDialogOpening") return Effect.void
    const { type } = event.params as { readonly type: string }
    return Effect.ignore(command("Page.handleJavaScriptDialog", { accept: type === "beforeunload" }))
  }
  yield* Effect.forkScoped(forEachEvent(client.events, dismiss, "A pictured page's dialog"), { startImmediately: true })

  const density = yield* evaluate("devicePixelRatio", Schema.Finite)
  let drawn = first
  /** A page in a window of ours has that window's density. So it is drawn larger, and magnified to its own size again. */
  const setSize = Effect.fnUntraced(function* ({ width, height }: Size, scale: number) {
    const zoom = Math.min(MOST_ZOOM, Math.max(LEAST_ZOOM, scale))
    drawn = { width: Math.round(width * zoom), height: Math.round(height * zoom) }
    resize(drawn)
    page.setZoom(zoom)
    const reached = callOf(PICTURED_SCRIPT, "sizeReached", Math.round(width), density * zoom)
    yield* Effect.ignore(evaluate(reached, Schema.Boolean, SIZE_DEADLINE_MS))
  })

  return {
    page,
    frameId: () => client.mainFrame()?.id,
    command,
    evaluate,
    setSize,
    /** The whole page as it is sized. */
    capture: ({ format, quality, fast = false, share = 1 }: Capture, what: string) => {
      const params = {
        format,
        ...(format !== "png" && quality !== undefined && { quality }),
        optimizeForSpeed: fast,
        clip: { x: 0, y: 0, ...drawn, scale: share },
      }
      return Effect.map(pictureFrame(page, client, params, what, CAPTURE_TRY_MS), (image) => ({ image, ...drawn }))
    },
  }
})

export type PicturePage = Effect.Success<ReturnType<typeof openPicturePage>>
