import type { WebAnswer } from "@ferrune/engine"
import type { Protocol } from "devtools-protocol"
import { answerWith } from "../answer.ts"
import type { DevToolsSession } from "../devtools.ts"
import { readBody } from "../session/answer-body.ts"
import type { ForeignPictures } from "./foreign-pictures.ts"

const MOST_PICTURE_BYTES = 8 * 1024 * 1024

const SERVED_HEADERS = [
  // No content policy keeps a frame from having a host looked up or connected to.
  { name: "connection-allowlist", value: "()" },
  // What a document under a policy of ours must be told before it shows anything from elsewhere.
  { name: "cross-origin-resource-policy", value: "cross-origin" },
  { name: "cross-origin-embedder-policy", value: "require-corp" },
]

export const fulfill = async (session: DevToolsSession, requestId: string, answer: WebAnswer): Promise<void> => {
  await session.send("Fetch.fulfillRequest", {
    requestId,
    responseCode: answer.status,
    responseHeaders: [...[...answer.headers].map(([name, value]) => ({ name, value })), ...SERVED_HEADERS],
    body: Buffer.from(await answer.bytes()).toString("base64"),
  })
}

/**
 * The answer to a document's script. Where that may not read it, the window's policy, which its frames share, has the request fail
 * though it was answered: then the script gets an empty one, of which it can't read anything either.
 */
export const handOn = async (
  session: DevToolsSession,
  { requestId, responseErrorReason }: Protocol.Fetch.RequestPausedEvent,
): Promise<void> => {
  const isUnreadable = responseErrorReason === "BlockedByResponse"
  if (isUnreadable) await fulfill(session, requestId, answerWith(null))
  else await session.send("Fetch.continueRequest", { requestId })
}

/** Chromium doesn't tell when a document takes a paused request back, but knows what still stands. */
export const isStillAsked = async (session: DevToolsSession, requestId: string): Promise<boolean> => {
  const failure = await session.send("Fetch.getResponseBody", { requestId }).catch((cause: unknown) => cause)
  return !(failure instanceof Error && failure.message.includes("Invalid InterceptionId"))
}

/** A picture that has come for one of our own documents */
export const showFromWeb = async (
  session: DevToolsSession,
  { requestId, responseStatusCode: status = 0, responseHeaders = [] }: Protocol.Fetch.RequestPausedEvent,
  pictures: ForeignPictures,
): Promise<void> => {
  // It leads elsewhere, or didn't come.
  if (status < 200 || status >= 300) return void (await session.send("Fetch.continueRequest", { requestId }))
  const { stream } = await session.send("Fetch.takeResponseBodyAsStream", { requestId })
  const body = await readBody(session, stream, MOST_PICTURE_BYTES).catch(() => null)
  const type = responseHeaders.find(({ name }) => name.toLowerCase() === "content-type")?.value ?? ""
  const picture = answerWith(body, { status: body ? 200 : 404, headers: { "content-type": type } })
  await fulfill(session, requestId, await pictures.plain(picture, () => isStillAsked(session, requestId)))
}
