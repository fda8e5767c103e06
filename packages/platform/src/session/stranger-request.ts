import type { SessionFetchOptions, WebAnswer } from "@ferrune/engine"
import { answerWith } from "../answer.ts"
import { readBody } from "./answer-body.ts"
import type { HiddenFrame } from "./hidden-frame.ts"

const ANSWER_TIMEOUT_MS = 30_000

/** A file as a page gets it that has nothing to do with its site, at each step of the way: without any cookies. */
export const requestAsStranger = async (
  { session, targetId }: HiddenFrame,
  url: string,
  { cached, maxBytes, answersWithin = ANSWER_TIMEOUT_MS }: SessionFetchOptions,
): Promise<WebAnswer> => {
  const { resource } = await session.send(
    "Network.loadNetworkResource",
    { frameId: targetId, url, options: { disableCache: !cached, includeCredentials: false } },
    { timeout: answersWithin },
  )
  const { httpStatusCode: status, netErrorName, stream, headers = {} } = resource
  if (status === undefined) throw new Error(`The request failed: ${netErrorName}`)
  const body = stream === undefined ? null : await readBody(session, stream, maxBytes)
  return answerWith(body, { url, status, headers: headers as Record<string, string> })
}
