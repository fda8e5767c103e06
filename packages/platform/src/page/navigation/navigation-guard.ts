import type { DevToolsSession } from "../../devtools.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { PageFrame } from "../frames/frame-tree.ts"
import type { NativePage } from "../page.ts"
import type { Doing } from "../running/last-act.ts"
import type { PausedRequest } from "./interception.ts"

/** Asks before a form is sent once more. */
export const mayResend = async (page: NativePage, url: string): Promise<boolean> => {
  const ask = page.pages.dialogHandler
  const withdraw = new AbortController()
  const stop = page.on("event", ({ _tag }) => {
    if (_tag === "Destroyed" || _tag === "Navigated") withdraw.abort()
  })
  const answer = await ask?.(page, { kind: "resend", message: "", defaultText: "", url }, withdraw.signal).finally(stop)
  return answer !== undefined
}

/** Whether a frame may go where a program's act leads it, though text of the user's is lost with what it shows. */
export const mayLoseText = async (
  { activity, leaving }: NativePage,
  frame: PageFrame,
  doing: Doing | undefined,
  { method, isRedirect }: Partial<PausedRequest> = {},
): Promise<boolean> => {
  // A form takes along what is there, and a server sends on only what was let go.
  if (doing === undefined || isRedirect || method === "POST") return true
  return !(await activity.losesText(frame)) || leaving.askForPage()
}

/** Whether a document request of the page's main frame goes on. */
export const decideNavigation = async (page: NativePage, request: PausedRequest): Promise<boolean> => {
  const { url, method, isRedirect } = request
  const { navigation, handlers, leaving, lastAct, frame } = page
  const { localFiles, extensionPages } = page.pages
  const isOwn = navigation.takeOwn(url) && !isRedirect
  navigation.postedTo = method === "POST" ? url : undefined
  const leader = isOwn || leaving.hasObjected ? undefined : lastAct.doing
  const isFromFile = localFiles.isFile(page.frame?.tree.main.url ?? "")
  if (localFiles.isFile(url) && !isOwn && !isFromFile && navigation.kind === "New") return false
  if (extensionPages.isStandIn(url) && !isOwn && navigation.kind === "New") return false
  if (!isOwn && handlers.navigate?.(page.pages.toShown(url)) === "Deny") return false
  if (!(await page.pages.askGuards(lastAct.doing, url, lastAct.askerOf(request, page.url)))) return false
  if (!(await leaving.mayRequest())) return false
  if (frame && !(await mayLoseText(page, frame.tree.main, leader, request))) return false
  const isSentAgain = isOwn && method === "POST" && navigation.kind === "Reload"
  return !isSentAgain || navigation.isResent || mayResend(page, url)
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
