/** To the window that frames the page. A page in a window of its own only tells itself, and doesn't listen. */
const tellHost = (message: "quarn-ready" | "quarn-close" | "wq-exit"): void => parent.postMessage(message, "*")

const answerEscape = ({ key, defaultPrevented }: KeyboardEvent): void => {
  // Whatever is open inside the page closes first; a list does so by itself.
  if (key !== "Escape" || defaultPrevented || document.querySelector("select:open")) return
  tellHost("quarn-close")
  if (parent !== window) tellHost("wq-exit")
}

/**
 * Gives the element to draw into. The host hears when something is drawn there, and of the Escape key, which a frame would
 * keep to itself.
 */
export const openPage = (): Element => {
  const root = document.getElementById("root")
  if (root === null) throw new Error("The page has lost its root element")
  const watcher = new MutationObserver(() => {
    watcher.disconnect()
    tellHost("quarn-ready")
  })
  watcher.observe(root, { childList: true })
  addEventListener("keydown", answerEscape)
  return root
}
