import type { DevTools, DevToolsSession } from "../../devtools.ts"
import { unlessGone } from "../../unless-gone.ts"

/** Chromium adds up everything that the site has stored, which can take long the first time. */
const LOOK_UP_MS = 300
/** A page that has crashed doesn't answer, and is loaded anew all the same. */
const PATIENCE_MS = 1_000

/** What a service worker answers never pauses on its way. Whether one might answer this address in the page's partition. */
export const mayMeetWorker = async (page: DevToolsSession, url: string): Promise<boolean> => {
  const origin = /^https?:/.test(url) && URL.parse(url)?.origin
  if (!origin) return false
  const stored = await unlessGone(page.send("Storage.getUsageAndQuota", { origin }, { timeout: LOOK_UP_MS }))
  return stored?.usageBreakdown.some(({ storageType, usage }) => storageType === "service_workers" && usage > 0) ?? true
}

export interface Bypass {
  /** It holds for navigations at once, and for what the page itself requests when this settles. */
  readonly taken: Promise<unknown>
  readonly end: () => void
}

/**
 * Has the page's requests go past service workers. Chromium does that only for a connection that watches the network, which
 * slows the page down: so there is one just for that time.
 */
export const bypassWorkers = async (devtools: DevTools, targetId: string, alsoCache = false): Promise<Bypass> => {
  const watcher = await devtools.attach(targetId)
  const send = (method: string, params: object) => unlessGone(watcher.send(method, params, { timeout: PATIENCE_MS }))
  return {
    taken: Promise.all([
      send("Network.enable", { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }),
      send("Network.setCacheDisabled", { cacheDisabled: alsoCache }),
      send("Network.setBypassServiceWorker", { bypass: true }),
    ]),
    end: () => void watcher.detach(),
  }
}
