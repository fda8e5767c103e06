import { setTimeout as wait } from "node:timers/promises"
import type { DevTools, DevToolsSession } from "../devtools.ts"
import type { GuestNews } from "../shared/keyboard/guest-news.ts"
import { unlessGone } from "../unless-gone.ts"
import { FOREIGN_SCRIPT } from "./document-scripts.ts"

/**
 * Has a frame hear what is typed there, once it has got all that waited. "More" is still to come until the last was given, and
 * nothing when the keyboard has left.
 */
export type LetIn = (question: number, isLast: boolean) => Promise<"In" | "More" | undefined>

export interface Guest {
  /** Of the outermost of the frames. */
  readonly name: string
  readonly letIn: LetIn
  /** Settles when this one has the keyboard, or takes too long to get it. */
  readonly whenIn: () => Promise<void>
}

type Hear = (news: GuestNews, guest: Guest) => void

/** Out of reach of the document's own scripts. */
const WORLD = "ferrune"
const BINDING = "ferruneKey"
const GETS_KEYBOARD_WITHIN_MS = 1_000
const KEYBOARD_CHECK_MS = 20
const PREVIEW_LOOKS = 50
const LOOK_MS = 100

const guard = (devtools: DevTools, session: DevToolsSession, guest: string, hear: Hear): Promise<unknown> => {
  guardFrames(devtools, session, hear, guest)
  session.on("Runtime.bindingCalled", ({ name, payload, executionContextId: contextId }) => {
    if (name !== BINDING) return
    const ask = async (expression: string) => {
      const answer = await unlessGone(session.send("Runtime.evaluate", { expression, contextId }))
      return answer?.result.value
    }
    const whenIn = async () => {
      const late = performance.now() + GETS_KEYBOARD_WITHIN_MS
      while (!session.isClosed && performance.now() < late && (await ask("ferruneIsIn()")) !== true)
        await wait(KEYBOARD_CHECK_MS)
    }
    const letIn: LetIn = (question, isLast) => ask(`ferruneLetIn(${question}, ${isLast})`)
    hear(JSON.parse(payload) as GuestNews, { name: guest, letIn, whenIn })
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
