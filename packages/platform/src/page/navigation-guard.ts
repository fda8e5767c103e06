/*
 * Lets a main-frame document request through only when each check in turn agrees: the rule for
 * files, the navigate handler, the page's own objection and, for a reloaded POST, the resend
 * question. The first refusal ends it, so later questions go unasked.
 */
import type { PausedRequest } from "./interception.ts"
import type { NativePage } from "./page.ts"

const mayResend = async (page: NativePage, url: string): Promise<boolean> => {
  const ask = page.pages.dialogHandler
  const withdraw = new AbortController()
  const stop = page.on("event", ({ _tag }) => {
    if (_tag === "Destroyed" || _tag === "Navigated") withdraw.abort()
  })
  const answer = await ask?.(page, { kind: "resend", message: "", defaultText: "", url }, withdraw.signal).finally(stop)
  // Any answer but undefined is consent, even an empty text. Without a handler the request is
  // refused.
  return answer !== undefined
}

/** Whether a document request of the page's main frame goes on. */
export const mayNavigate = async (page: NativePage, { url, method, isRedirect }: PausedRequest): Promise<boolean> => {
  const { navigation, handlers, leaving } = page
  const { localFiles } = page.pages
  const isOwn = navigation.isOwn(url) && !isRedirect
  const isFromFile = localFiles.isFile(page.frame?.tree.main.url ?? "")
  if (localFiles.isFile(url) && !isOwn && !isFromFile && navigation.kind === "New") return false
  if (!isOwn && handlers.navigate?.(localFiles.toShown(url)) === "Deny") return false
  if (!(await leaving.mayGoOn())) return false
  return isOwn && method === "POST" && navigation.kind === "Reload" ? mayResend(page, url) : true
}
