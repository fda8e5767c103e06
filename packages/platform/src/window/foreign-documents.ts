import { setTimeout as wait } from "node:timers/promises"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import type { GuestNews } from "../shared/keyboard/guest-news.ts"
import { unlessGone } from "../unless-gone.ts"
import { FOREIGN_SCRIPT } from "./document-scripts.ts"

/** `guest` names the outermost of the frames. `letIn` has this one hear what is typed there, and gives false when it is too late. */
type Hear = (news: GuestNews, guest: string, letIn: (question: number) => Promise<boolean>) => void

/** Out of reach of the document's own scripts. */
const WORLD = "ferrune"
const BINDING = "ferruneKey"
const PREVIEW_LOOKS = 50
const LOOK_MS = 100

const guard = (devtools: DevTools, session: DevToolsSession, guest: string, hear: Hear): Promise<unknown> => {
  guardFrames(devtools, session, hear, guest)
  session.on("Runtime.bindingCalled", ({ name, payload, executionContextId: contextId }) => {
    const letIn = async (question: number) => {
      const expression = `ferruneLetIn(${question})`
      const answer = await unlessGone(session.send("Runtime.evaluate", { expression, contextId }))
      return answer?.result.value === true
    }
    if (name === BINDING) hear(JSON.parse(payload) as GuestNews, guest, letIn)
  })
  // Script contexts to come would get it by themselves only where Chromium also tells every word on the console.
  const bind = () => void unlessGone(session.send("Runtime.addBinding", { name: BINDING, executionContextName: WORLD }))
  session.on("Page.frameNavigated", bind)
  const script = { source: FOREIGN_SCRIPT, worldName: WORLD, runImmediately: true }
  return unlessGone(
    Promise.all([session.send("Page.enable"), session.send("Page.addScriptToEvaluateOnNewDocument", script)]),
  )
}

/** Keeps the window from what happens in frames of other origins. Hears of the keys there. */
export const guardFrames = (devtools: DevTools, session: DevToolsSession, hear: Hear, guest?: string): void => {
  session.on("Target.attachedToTarget", ({ sessionId, targetInfo: { type, targetId } }) => {
    if (type === "iframe") void guard(devtools, devtools.session(sessionId), guest ?? targetId, hear)
  })
}

let openPreview: DevToolsSession | undefined

/** What takes keys of ours for Chromium: while a preview is open, the window beneath it hears none. */
export const inFrontOf = (window: DevToolsSession): DevToolsSession =>
  openPreview?.isClosed === false ? openPreview : window

/** Chromium's print preview leaves its keys to the window beneath it. It is told of only when one asks. */
export const guardPreview = async (devtools: DevTools): Promise<void> => {
  for (let looks = 0; looks < PREVIEW_LOOKS; looks++) {
    const { targetInfos } = await devtools.browser.send("Target.getTargets")
    const preview = targetInfos.find(({ url }) => url.startsWith("chrome://print/"))
    if (preview) {
      const session = await devtools.attach(preview.targetId)
      openPreview = session
      void guard(devtools, session, preview.targetId, () => {})
      // What it previews lies in a frame that has keys of its own.
      const frames = { autoAttach: true, waitForDebuggerOnStart: false, flatten: true, filter: [{ type: "iframe" }] }
      return void (await session.send("Target.setAutoAttach", frames))
    }
    await wait(LOOK_MS)
  }
}
