import type { DevToolsSession } from "../../devtools.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { NativePage } from "../page.ts"
import type { PausedRequest } from "./interception.ts"

const mayResend = async (page: NativePage, url: string): Promise<boolean> => {
  const ask = page.pages.dialogHandler
  const withdraw = new AbortController()
  const stop = page.on("event", ({ _tag }) => {
    if (_tag === "Destroyed" || _tag === "Navigated") withdraw.abort()
  })
  const answer = await ask?.(page, { kind: "resend", message: "", defaultText: "", url }, withdraw.signal).finally(stop)
  return answer !== undefined
}

/** Whether a document request of the page's main frame goes on. */
export const mayNavigate = async (page: NativePage, request: PausedRequest): Promise<boolean> => {
  const { url, method, isRedirect } = request
  const { navigation, handlers, leaving, lastAct, activity } = page
  const { localFiles, extensionPages } = page.pages
  const isOwn = navigation.isOwn(url) && !isRedirect
  // A form takes along what is there, and a server sends on only what was let go.
  const isLedAway = lastAct.doing && !isOwn && !isRedirect && method !== "POST" && !leaving.hasObjected
  const isFromFile = localFiles.isFile(page.frame?.tree.main.url ?? "")
  if (localFiles.isFile(url) && !isOwn && !isFromFile && navigation.kind === "New") return false
  if (extensionPages.isStandIn(url) && !isOwn && navigation.kind === "New") return false
  if (!isOwn && handlers.navigate?.(page.pages.toShown(url)) === "Deny") return false
  if (!(await page.pages.mayFollow(lastAct.doing, url, lastAct.askerOf(request, page.url)))) return false
  if (!(await leaving.mayRequest())) return false
  if (isLedAway && (await activity.losesText()) && !(await leaving.askForPage())) return false
  return isOwn && method === "POST" && navigation.kind === "Reload" ? mayResend(page, url) : true
}

const guarded = new WeakSet<DevToolsSession>()

/** What a service worker answers never pauses on its way: a page does without them while somebody decides where it goes. */
export const guardNavigations = (session: DevToolsSession, bypass: boolean): void => {
  if (bypass === guarded.has(session)) return
  guarded[bypass ? "add" : "delete"](session)
  const quiet = { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }
  const commands = [
    bypass ? session.send("Network.enable", quiet) : session.send("Network.disable"),
    session.send("Network.setBypassServiceWorker", { bypass }),
  ]
  // A page that has crashed refuses, and its next document does as it was told.
  for (const command of commands) session.isCrashed ? command.catch(() => {}) : void unlessGone(command)
}
