import { type DevToolsClient, type DevToolsEvent, DevToolsFailed } from "@ferrune/engine"
import type { InnerPageClient, ShownClient } from "@ferrune/platform"
import { Effect, Queue, Stream } from "effect"

const textOf = (cause: unknown): string => (cause instanceof Error ? cause.message : String(cause))

export interface Lifetime {
  readonly isOver: () => boolean
  /** Gives what ends the listening. */
  readonly onEnd: (hear: () => void) => () => void
}

/** The protocol of one page, for whoever drives it. */
export const devToolsOf = (client: ShownClient | InnerPageClient, { isOver, onEnd }: Lifetime): DevToolsClient => {
  const events = Stream.callback<DevToolsEvent>((queue) =>
    Effect.acquireRelease(
      Effect.sync(() => [
        client.on("message", (message) => void Queue.offerUnsafe(queue, { _tag: "Message", ...message })),
        client.on("detached", () => void Queue.offerUnsafe(queue, { _tag: "Detached" })),
        onEnd(() => Queue.endUnsafe(queue)),
      ]),
      (stops) => Effect.sync(() => stops.forEach((stop) => stop())),
    ),
  )
  return {
    isAttached: () => !isOver() && client.isAttached,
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
    events: Stream.suspend(() => (isOver() ? Stream.empty : events)),
  }
}
