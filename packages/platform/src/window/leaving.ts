import type { HostDocument } from "../host/host-document.ts"

/**
 * Chromium asks the window's document before it goes. It may go when the window closes, but never to load again: a key or
 * one of Chromium's own menus can ask for that, and every page in the window would be lost.
 */
export const answerLeaving = (host: HostDocument, mayGo: () => boolean): void => {
  const { session, targetId } = host
  let isNavigating = false
  session.on("Page.frameStartedNavigating", ({ frameId }) => {
    if (frameId === targetId) isNavigating = true
  })
  /** A page of an extension that goes elsewhere asks too, and takes nothing else along. */
  const isFrameAlone = async (frameId: string) =>
    frameId !== targetId && !(await host.call("window.isLeaving").catch(() => false))
  const judge = async (frameId: string) => {
    if (await isFrameAlone(frameId)) return true
    const wasNavigating = isNavigating
    isNavigating = false
    return !wasNavigating && mayGo()
  }
  session.on("Page.javascriptDialogOpening", async ({ type, frameId }) => {
    if (type !== "beforeunload") return
    const accept = await judge(frameId)
    void session.send("Page.handleJavaScriptDialog", { accept }).catch(() => {})
  })
}
