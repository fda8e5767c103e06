import type { DevTools } from "../devtools.ts"
import { unlessGone } from "./answers.ts"
import type { ControlledFrame } from "./controlled-frame.ts"

/** A page that has crashed doesn't answer, and is loaded anew all the same. */
const PATIENCE_MS = 1_000
const LOAD_LIMIT_MS = 60_000

/**
 * Has the frame's next load go past the cache and the site's service worker. Chromium does that only for a connection that
 * watches the network, which slows the page down: so there is one just for that load.
 */
export const bypassCacheOnce = async (devtools: DevTools, { targetId, session }: ControlledFrame): Promise<void> => {
  const watcher = await devtools.attach(targetId)
  const send = (method: string, params: object) => unlessGone(watcher.send(method, params, { timeout: PATIENCE_MS }))
  await Promise.all([
    send("Network.enable", { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }),
    send("Network.setCacheDisabled", { cacheDisabled: true }),
    send("Network.setBypassServiceWorker", { bypass: true }),
  ])
  let hasStarted = false
  const end = () => {
    clearTimeout(limit)
    for (const stop of stops) stop()
    void unlessGone(devtools.browser.send("Target.detachFromTarget", { sessionId: watcher.id }))
  }
  const limit = setTimeout(end, LOAD_LIMIT_MS).unref()
  const stops = [
    session.on("Page.frameStartedNavigating", ({ frameId }) => {
      hasStarted ||= frameId === targetId
    }),
    session.on("Page.frameStoppedLoading", ({ frameId }) => hasStarted && frameId === targetId && end()),
  ]
}
