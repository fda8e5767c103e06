import { type DevToolsClient, type DevToolsEvent, DevToolsFailed } from "@ferrune/engine"
import { type NativePage, ProtocolClient } from "@ferrune/platform"
import { Effect, Queue, Stream } from "effect"

const textOf = (cause: unknown): string => (cause instanceof Error ? cause.message : String(cause))

/** The protocol of one page, for whoever drives it. */
export const devToolsOf = (page: NativePage): DevToolsClient => {
  const client = new ProtocolClient(page, () => page.pages.devtools)
  const events = Stream.callback<DevToolsEvent>((queue) =>
    Effect.acquireRelease(
      Effect.sync(() => [
        client.on("message", (message) => void Queue.offerUnsafe(queue, { _tag: "Message", ...message })),
        client.on("detached", () => void Queue.offerUnsafe(queue, { _tag: "Detached" })),
        page.on("event", ({ _tag }) => void (_tag === "Destroyed" && Queue.endUnsafe(queue))),
      ]),
      (stops) => Effect.sync(() => stops.forEach((stop) => stop())),
    ),
  )
  return {
    isAttached: () => !page.isDestroyed && client.isAttached,
    attach: Effect.tryPromise({
      try: () => client.attach(),
      catch: (cause) => new DevToolsFailed({ method: "attach", message: textOf(cause) }),
    }),
    detach: () => client.detach(),
    send: (method, params, sessionId) =>
      Effect.tryPromise({
        try: () => client.send(method, params, sessionId),
        catch: (cause) => new DevToolsFailed({ method, message: textOf(cause) }),
      }),
    events: Stream.suspend(() => (page.isDestroyed ? Stream.empty : events)),
  }
}
