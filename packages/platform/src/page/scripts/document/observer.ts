/*
 * Sends what happens to a document through `ferrune`: focus, mouse presses and readiness from
 * every frame, but paints, full screen, title and icons only from the top one. Changes in the head
 * pass through a queue that gathers and delays them, and then a report reads title and icons
 * afresh and tells only what differs from the last time.
 */
import type {} from "./driver.ts"

/** Tells of the document what Chromium has no event for. */
export const observeDocument = (): void => {
  const { listen, on, send } = ferrune
  const MAX_TITLE = 4096
  const MAX_ICON = 1_000_000
  const MAX_ICONS = 16
  const SETTLES_MS = 20
  const SHORTEST_PAUSE_MS = 125
  const LONGEST_PAUSE_MS = 500
  const STEPS: Record<number, -1 | 1> = { 3: -1, 4: 1 }
  const isMain = window === top

  for (const type of ["focus", "blur"])
    listen(window, type, ({ isTrusted, target }: Event) => {
      // In the capture phase the focus events of inner elements pass here too; only the window's
      // own count.
      if (isTrusted && target === window) send("focused", type === "focus", "latest")
    })
  listen(window, "focus", (event: Event) => {
    // The path starts at the field itself even inside an open shadow root, where the target would
    // be the host.
    const [field] = event.composedPath()
    if (event.isTrusted && field instanceof HTMLInputElement && field.list) send("listed", true, "latest")
  })
  if (document.hasFocus()) send("focused", true, "latest")
  listen(window, "mousedown", (event: Event) => event.isTrusted && send("mouseDown", true, "latest"))
  listen(window, "mousedown", (event: Event) => event.isTrusted && send("acted", true, "latest"))
  // The mouse's back and forward buttons, unless the page has a use for them.
  listen(window, "mouseup", (event: MouseEvent) => {
    const step = STEPS[event.button]
    // The page's own listeners run after this one, so its verdict is known only after a timeout.
    if (event.isTrusted && step) setTimeout(() => event.defaultPrevented || send("step", step))
  })
  listen(document, "DOMContentLoaded", () => send("ready", true))
  if (document.readyState !== "loading") send("ready", true)
  if (!isMain) return

  new PerformanceObserver(() => send("painted", true, "latest")).observe({ type: "paint", buffered: true })
  listen(document, "fullscreenchange", () => send("fullScreen", document.fullscreenElement !== null, "latest"))

  const rank = ({ sizes, type, href }: HTMLLinkElement): number => {
    if (type === "image/svg+xml" || href.endsWith(".svg")) return 0
    const size = Math.max(0, ...[...sizes].map((text) => Number.parseInt(text, 10) || 0))
    // The lowest rank wins: 32 gives 1.0032 and 256 gives 1.0256, so the smallest icon that is
    // large enough comes first. No known size gives 2, and too small a one 3.
    return size >= 32 ? 1 + size / 10_000 : size === 0 ? 2 : 3
  }
  const icons = (): ReadonlyArray<string> => {
    const links = [...document.querySelectorAll<HTMLLinkElement>("link[rel~='icon' i]")]
    const usable = links.filter(
      ({ href, media }) => href && href.length < MAX_ICON && matchMedia(media || "all").matches,
    )
    const declared = usable.sort((a, b) => rank(a) - rank(b)).map(({ href }) => href)
    if (declared.length > 0) return declared.slice(0, MAX_ICONS)
    return location.protocol.startsWith("http") ? [new URL("/favicon.ico", location.origin).href] : []
  }

  let lastTitle: string | undefined
  let lastIcons = ""
  let isQueued = false
  let toldAt = Number.NEGATIVE_INFINITY
  let pause = SHORTEST_PAUSE_MS
  const tell: typeof send = (channel, payload) => {
    send(channel, payload, "latest")
    // Until the document is complete, `toldAt` stays at minus infinity and changes wait only
    // `SETTLES_MS`.
    if (document.readyState === "complete") toldAt = performance.now()
  }
  const report = () => {
    isQueued = false
    const title = document.title.slice(0, MAX_TITLE)
    if (title !== lastTitle) tell("title", title)
    lastTitle = title
    // More links may still follow in the head, and the fallback icon would be told too early.
    if (document.readyState === "loading" && document.body === null) return
    const found = icons()
    if (found.join("\n") !== lastIcons) tell("icons", found)
    lastIcons = found.join("\n")
  }
  on("retell", () => {
    ;[lastTitle, lastIcons] = [undefined, ""]
    report()
  })
  // Each title or icon that is told costs a frame of the window. A page that keeps changing them waits longer and longer.
  const queue = () => {
    if (isQueued) return
    isQueued = true
    const wait = toldAt + pause - performance.now()
    // A change 10 ms after the last telling waits 115 ms and doubles the pause to 250, the next
    // hasty one to 500. One that comes after the pause has run out resets it to 125.
    pause = wait > 0 ? Math.min(2 * pause, LONGEST_PAUSE_MS) : SHORTEST_PAUSE_MS
    setTimeout(report, Math.max(wait, SETTLES_MS))
  }

  // Only the head is watched in depth: watching everything would slow down pages that change a lot.
  const head = new MutationObserver(queue)
  const watchHead = () => {
    const target = document.head ?? document.querySelector("title")
    if (!target) return false
    head.observe(target, { subtree: true, childList: true, characterData: true, attributeFilter: ["href", "rel"] })
    queue()
    return true
  }
  const structure = new MutationObserver(() => {
    if (document.documentElement) structure.observe(document.documentElement, { childList: true })
    if (watchHead()) structure.disconnect()
  })
  if (!watchHead()) structure.observe(document, { childList: true })
  listen(document, "DOMContentLoaded", () => {
    // Observing the same head again adds no second report, while a head that was replaced during
    // loading is picked up here.
    watchHead()
    report()
  })
}
