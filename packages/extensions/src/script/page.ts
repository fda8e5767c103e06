/*
 * Adapts an extension's page to the frame it stands in. Links and `window.open` turn into new tabs
 * for any page. One whose window name marks it as a popup or a page also gets its own `close` and
 * tells the main process its size or its title, now and after each change.
 */
import type { Call } from "./calls.ts"

const WEB = /^(https?|file|mailto):/

/** An extension's page stands in a frame, from which no window opens and nothing else may be shown. */
const leadLinksOut = (call: Call): void => {
  const open = (url: string | URL | undefined) => {
    const address = new URL(url ?? "about:blank", document.baseURI).href
    void call("tabs.create", [{ url: address }]).catch((cause: unknown) => console.error(cause))
  }
  window.open = (url) => {
    open(url)
    return null
  }
  addEventListener("click", (event) => {
    // The composed path also finds a link inside an open shadow root, where the event's target
    // would be the host element.
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement)
    if (!link?.href || event.defaultPrevented || link.hasAttribute("download")) return
    // A link to the extension's own files stays in the frame unless it asks for `_blank`. Web,
    // file and mail links leave it.
    if (!WEB.test(link.href) && link.target !== "_blank") return
    event.preventDefault()
    open(link.href)
  })
}

/** As large as its content, which may change at any time. */
const tellSize = (call: Call, id: string): void => {
  let last = ""
  const measure = () => {
    const { style } = document.documentElement
    const width = style.width
    // The natural width can only be measured while the frame's width doesn't constrain the root,
    // so its own style is set aside briefly and put back before the height is read.
    style.width = "max-content"
    const widest = Math.ceil(document.documentElement.getBoundingClientRect().width)
    style.width = width
    const tallest = Math.ceil(
      Math.max(document.documentElement.getBoundingClientRect().height, document.body?.scrollHeight ?? 0),
    )
    const size = `${widest} ${tallest}`
    if (size === last) return
    last = size
    void call("popup.resized", [id, widest, tallest]).catch(() => {})
  }
  const measureAgain = () => {
    measure()
    // Measuring changes the document too.
    changes.takeRecords()
  }
  const changes = new MutationObserver(measureAgain)
  const watch = new ResizeObserver(measureAgain)
  watch.observe(document.documentElement)
  if (document.body) watch.observe(document.body)
  changes.observe(document.documentElement, { childList: true, subtree: true, attributes: true })
  measureAgain()
}

const tellTitle = (call: Call, view: string): void => {
  const tell = () => void call("page.titled", [view, document.title]).catch(() => {})
  new MutationObserver(tell).observe(document.head ?? document.documentElement, {
    childList: true,
    subtree: true,
    characterData: true,
  })
  tell()
}

/** The main process names the frame after what it shows. */
export const preparePage = (call: Call): void => {
  leadLinksOut(call)
  const [, kind, view = ""] = /^ferrune-(popup|page)-(\d+)$/.exec(window.name) ?? []
  // Goes on only in a named frame directly below the top window. A deeper frame has another parent
  // than `top`, and the top window is its own parent.
  if (kind === undefined || parent !== top || parent === window) return
  const close = () => void call(`${kind}.close`, [view]).catch(() => {})
  window.close = close
  if (kind === "popup")
    addEventListener("keydown", (event) => event.key === "Escape" && !event.defaultPrevented && close())
  const prepare = () => (kind === "popup" ? tellSize(call, view) : tellTitle(call, view))
  // While the document loads, its body and title may not exist yet, and both observers need
  // something to watch.
  if (document.readyState === "loading") addEventListener("DOMContentLoaded", prepare)
  else prepare()
}
