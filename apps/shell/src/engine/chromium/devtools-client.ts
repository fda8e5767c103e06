/*
 * Wraps a native protocol client, and the frames below it, in effects and streams whose failures
 * are `DevToolsFailed`. Commands go straight to the client, while its messages pass through a
 * queue into `events`. The `Lifetime` that the caller passes decides when that stream ends and
 * when the client counts as detached.
 */
import { type DevToolsClient, type DevToolsEvent, DevToolsFailed, type DrivenFrame } from "@ferrune/engine"
import {
  type FrameTree,
  frameOfElement,
  giveFiles,
  type InnerPageClient,
  type PageFrame,
  runForProgram,
  type ShownClient,
} from "@ferrune/platform"
import { Effect, Queue, Stream } from "effect"

/**
 * A rejected promise can carry something that is no `Error`, which is then turned into text.
 */
const textOf = (cause: unknown): string => (cause instanceof Error ? cause.message : String(cause))

interface Lifetime {
  readonly isOver: () => boolean
  /** Gives what ends the listening. */
  readonly onEnd: (hear: () => void) => () => void
}

/**
 * Wraps one frame, and through `frameOf` the frames inside it, again with the same tree.
 */
const frameOf = (tree: FrameTree, frame: PageFrame): DrivenFrame => {
  const attempt = <Value>(act: () => Promise<Value>) =>
    Effect.tryPromise({
      try: act,
      catch: (cause) => new DevToolsFailed({ method: "The page script", message: textOf(cause) }),
    })
  return {
    id: frame.id,
    // Looked up at each call, so a removed frame or a closed main session gives undefined instead
    // of an outdated document.
    document: () => (frame.isRemoved || tree.main.session.isClosed ? undefined : frame.document),
    run: (expression, node) => attempt(() => runForProgram(frame, expression, node)),
    frameOf: (element) =>
      Effect.map(
        attempt(() => frameOfElement(tree, frame, element)),
        (inner) => inner && frameOf(tree, inner),
      ),
    giveFiles: (field, files) => attempt(() => giveFiles(frame, field, files)),
  }
}

/**
 * Goes from the frame outwards and leaves out the main frame. For a frame C inside B inside the
 * main frame it gives the addresses of C and B; for the main frame or an unknown id it gives an
 * empty list.
 */
const urlsAround = (tree: FrameTree | undefined, id: string): ReadonlyArray<string> => {
  const frame = tree?.get(id)
  return frame?.parentId === undefined ? [] : [frame.url, ...urlsAround(tree, frame.parentId)]
}

/** The protocol of one page, for the features that drive it. */
export const devToolsOf = (client: ShownClient | InnerPageClient, { isOver, onEnd }: Lifetime): DevToolsClient => {
  // Listeners are added when the stream runs and removed when it stops. A "detached" is passed on
  // as an event and doesn't end the stream; `onEnd` does.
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
    send: (method, params) =>
      Effect.tryPromise({
        try: () => client.send(method, params),
        catch: (cause) => new DevToolsFailed({ method, message: textOf(cause) }),
      }),
    urlsAround: (frame) => urlsAround(client.tree, frame),
    mainFrame: () => (client.isAttached && client.tree ? frameOf(client.tree, client.tree.main) : undefined),
    events: Stream.suspend(() => (isOver() ? Stream.empty : events)),
  }
}
