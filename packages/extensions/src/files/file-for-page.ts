import type { WebAnswer } from "@ferrune/engine"
import type { NativeSession } from "@ferrune/platform"
import { answerWith } from "@ferrune/platform/answer"
import { fetchAsUser } from "../extension/fetch-as-user.ts"
import type { LoadedExtension } from "../extension/loaded-extension.ts"

const OPTIONS = { cached: true, maxBytes: 40_000_000 }
const KEPT = ["content-type", "cache-control", "last-modified"]

/** A picture or style sheet of the web, for a page of the extension: as its user gets it only where the extension may reach. */
export const fileForPage = async (
  session: NativeSession,
  extension: LoadedExtension,
  url: string,
): Promise<WebAnswer> => {
  const open = extension.reaches(url) ? await fetchAsUser(session, extension, url, OPTIONS) : { next: url }
  const found = "next" in open ? await session.fetch(open.next, { ...OPTIONS, forPage: extension.origin }) : open
  const headers = [...found.headers].filter(([name]) => KEPT.includes(name))
  return answerWith(await found.bytes(), { status: found.status, headers })
}
