/*
 * Turns a page's request for an address into one `resource` command: the scheme picks a handler,
 * its response is read into base64, and the result goes out under the request's number.
 */
import type { UiRequest, WebAnswer } from "@ferrune/engine"
import { Effect } from "effect"
import type { Event, Transport } from "./transport.ts"

type Handler = (request: UiRequest) => Effect.Effect<WebAnswer>

const MISSING = { data: "", mime: "" }

const read = async (answer: WebAnswer) => {
  if (!answer.ok) return MISSING
  const body = await answer.bytes()
  const mime = answer.headers.get("content-type") ?? "application/octet-stream"
  return { data: Buffer.from(body).toString("base64"), mime }
}

/** Answers what pages ask the browser for. Whatever goes wrong, the page gets an answer. */
export const makeResources = (transport: Pick<Transport, "send">, run: (task: Effect.Effect<void>) => unknown) => {
  const handlers = new Map<string, Handler>()

  const find = (url: string) => {
    // A parsed protocol ends in a colon, so `vesk-icon:` is looked up as `vesk-icon`.
    const handler = handlers.get(URL.parse(url)?.protocol.slice(0, -1) ?? "")
    if (handler === undefined) return Effect.succeed(MISSING)
    // Suspended, so that a handler that throws when called is caught below like one whose effect
    // fails.
    return Effect.suspend(() => handler({ url, method: "GET" })).pipe(
      Effect.flatMap((answer) => Effect.tryPromise(() => read(answer))),
      Effect.catchCause(() => Effect.succeed(MISSING)),
    )
  }

  return {
    // A later handler for the same scheme replaces the earlier one.
    serve: (scheme: string, handler: Handler) => void handlers.set(scheme, handler),
    answer: ({ id, url }: Extract<Event, { readonly _tag: "Resource" }>) =>
      run(Effect.map(find(url), (resource) => transport.send({ op: "resource", id, ...resource }))),
  }
}
