import type { NativeSession } from "@ferrune/platform"

const MOST_BYTES = 40_000_000
const KEPT = ["content-type", "cache-control", "last-modified"]

/** A picture or style sheet of the web, as the profile gets it. */
export const fileForPage = async (session: NativeSession, url: string): Promise<Response> => {
  const { status, headers, body } = await session.fetch(url, { cached: true, maxBytes: MOST_BYTES })
  return new Response(body, { status, headers: [...headers].filter(([name]) => KEPT.includes(name)) })
}
