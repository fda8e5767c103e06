import type { WebAnswer } from "@ferrune/engine"
import type { NativeSession } from "@ferrune/platform"
import { answerWith } from "@ferrune/platform/answer"

const MOST_BYTES = 40_000_000
const KEPT = ["content-type", "cache-control", "last-modified"]

/** A picture or style sheet of the web, as the profile gets it. */
export const fileForPage = async (session: NativeSession, url: string): Promise<WebAnswer> => {
  const found = await session.fetch(url, { cached: true, maxBytes: MOST_BYTES })
  const headers = [...found.headers].filter(([name]) => KEPT.includes(name))
  return answerWith(await found.bytes(), { status: found.status, headers })
}
