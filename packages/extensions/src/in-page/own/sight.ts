import type { Sight } from "@ferrune/platform/shared/sight.ts"

/** The page hears when its tab is hidden and shown, as many save or rest then. */
export const followSight = (): void => {
  const visibility = Object.getOwnPropertyDescriptor(Document.prototype, "visibilityState")?.get as () => string
  let isHidden = false
  const read = () => (isHidden ? "hidden" : visibility.call(document))
  Object.defineProperties(document, {
    visibilityState: { get: read, configurable: true },
    hidden: { get: () => read() === "hidden", configurable: true },
  })
  const hear = (event: MessageEvent<Partial<Sight> | null>) => {
    const { ferruneIsHidden: isNowHidden } = event.data ?? {}
    if (event.source !== top || isNowHidden === undefined) return
    event.stopImmediatePropagation()
    const before = read()
    isHidden = isNowHidden
    if (read() !== before) document.dispatchEvent(new Event("visibilitychange", { bubbles: true }))
  }
  /** The window went out of sight or came back, and the tab isn't shown either way. */
  const drop = (event: Event) => event.isTrusted && isHidden && event.stopImmediatePropagation()
  const listen = () => {
    addEventListener("message", hear, { capture: true })
    addEventListener("visibilitychange", drop, { capture: true })
  }
  listen()
  visualViewport?.addEventListener("ferrunerewritten", listen)
}
