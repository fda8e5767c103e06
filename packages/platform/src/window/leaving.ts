import type { HostDocument } from "../host/host-document.ts"

/**
 * Chromium asks the window's document before it goes. It may go when the window closes, but never to load again: a key or
 * one of Chromium's own menus can ask for that, and every page in the window would be lost.
 */
export const answerLeaving = ({ session, targetId }: HostDocument, mayGo: () => boolean): void => {
  let isNavigating = false
  session.on("Page.frameStartedNavigating", ({ frameId }) => {
    if (frameId === targetId) isNavigating = true
  })
  session.on("Page.javascriptDialogOpening", ({ type }) => {
    if (type !== "beforeunload") return
    const accept = !isNavigating && mayGo()
    isNavigating = false
    void session.send("Page.handleJavaScriptDialog", { accept }).catch(() => {})
  })
}
