import type { DevTools } from "../devtools.ts"

/** Chromium never asks about notifications of controlled frames and has one answer per site, for all partitions. */
export class NotificationGrants {
  readonly #holders = new Map<string, Set<string>>()

  /** Takes effect before it resolves. */
  async set(devtools: DevTools, origin: string, partition: string, isGranted: boolean): Promise<void> {
    const holders = this.#holders.get(origin) ?? new Set()
    const wasGranted = holders.size > 0
    if (isGranted) holders.add(partition)
    else holders.delete(partition)
    this.#holders.set(origin, holders)
    if (wasGranted === holders.size > 0) return
    await devtools.browser.send("Browser.setPermission", {
      permission: { name: "notifications" },
      setting: holders.size > 0 ? "granted" : "denied",
      origin,
    })
  }

  /** A new Chromium knows nothing of the last one's answers. */
  forget(): void {
    this.#holders.clear()
  }
}
