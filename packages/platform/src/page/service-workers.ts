import type { DevTools, DevToolsSession } from "../devtools.ts"
import { unlessGone } from "./answers.ts"

/** Chromium adds up everything that the site has stored, which can take long the first time. */
const LOOK_UP_MS = 300

/** What a service worker answers never pauses on its way. Whether one might answer this address in the page's partition. */
export const mayMeetWorker = async (page: DevToolsSession, url: string): Promise<boolean> => {
  const origin = /^https?:/.test(url) && URL.parse(url)?.origin
  if (!origin) return false
  const stored = await unlessGone(page.send("Storage.getUsageAndQuota", { origin }, { timeout: LOOK_UP_MS }))
  return stored?.usageBreakdown.some(({ storageType, usage }) => storageType === "service_workers" && usage > 0) ?? true
}

/**
 * Has what the page requests go past service workers, until the function is called. Chromium does that only for a connection
 * that watches the network, which slows the page down: so there is one just for that time.
 */
export const bypassWorkers = async (devtools: DevTools, targetId: string, alsoCache = false): Promise<() => void> => {
  const watcher = await devtools.attach(targetId)
  // These hold for a navigation at once. It is the page that answers them, and it may be busy or have crashed.
  void unlessGone(watcher.send("Network.enable", { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }))
  void unlessGone(watcher.send("Network.setCacheDisabled", { cacheDisabled: alsoCache }))
  void unlessGone(watcher.send("Network.setBypassServiceWorker", { bypass: true }))
  return () => void unlessGone(devtools.browser.send("Target.detachFromTarget", { sessionId: watcher.id }))
}
