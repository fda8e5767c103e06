/*
 * Lets a service worker focus or open pages for a few seconds after a click on a notification. The
 * click only sets a time. While that is fresh, focus and openWindow send a wish to a page of the
 * site or over the broadcast channel, then look through the worker's clients until the result
 * shows. Without a fresh click both go to the native functions.
 */
import type { Wish } from "../../shared/notice.ts"
import type { Replacements } from "../../shared/page-port.ts"

declare const CHANNEL: string

interface WindowClient {
  readonly id: string
  readonly url: string
  readonly focused: boolean
  readonly postMessage: (message: unknown) => void
}
interface Clients {
  readonly matchAll: (options: object) => Promise<ReadonlyArray<WindowClient>>
}

/** A service worker whose notification was clicked may bring a page forward or open one. Chromium knows of no click. */
export const leadToPages = (replace: Replacements["replace"]): void => {
  const { clients, Clients, WindowClient } = globalThis as unknown as {
    readonly clients?: Clients
    readonly Clients: { readonly prototype: object }
    readonly WindowClient: { readonly prototype: object }
  }
  if (!clients) return
  const GESTURE_MS = 5_000
  const PAUSE_MS = 50
  const { apply } = Reflect
  const Channel = BroadcastChannel
  // Before the first click the time since it is infinite, so isClicked() is false.
  let clickedAt = Number.NEGATIVE_INFINITY
  const isClicked = () => performance.now() - clickedAt < GESTURE_MS
  // sendNotifications dispatches this event in the worker itself, when news of a click reaches it.
  addEventListener("notificationclick", () => {
    clickedAt = performance.now()
  })

  // A page that was just opened may not be controlled by this worker yet, and would be left out by
  // default.
  const pages = () => clients.matchAll({ type: "window", includeUncontrolled: true })
  const whenThere = async (isWanted: (client: WindowClient) => boolean): Promise<WindowClient | undefined> => {
    // Looks again every 50 ms, and gives up once the click is 5,000 ms old, not 5,000 ms after the
    // call.
    while (isClicked()) {
      const client = (await pages()).find(isWanted)
      if (client) return client
      await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
    }
    return undefined
  }

  replace(WindowClient.prototype, "focus", async (native, self, args) => {
    if (!isClicked()) return apply(native, self, args)
    const client = self as WindowClient
    client.postMessage({ [CHANNEL]: { wish: "forward" } satisfies Wish })
    // If the page doesn't get the focus in time, the caller still gets its client, with the state
    // it had before.
    return (await whenThere(({ id, focused }) => id === client.id && focused)) ?? client
  })
  replace(Clients.prototype, "openWindow", async (native, self, args) => {
    if (!isClicked()) return apply(native, self, args)
    const { href, origin } = new URL(`${args[0]}`, location.href)
    // Taken before the wish goes out: otherwise the opened page could be among the old ones and
    // never count as new.
    const before = new Set((await pages()).map(({ id }) => id))
    const isNew = ({ id }: WindowClient) => !before.has(id)
    const channel = new Channel(CHANNEL)
    channel.postMessage({ wish: "open", url: href } satisfies Wish)
    channel.close()
    // A worker sees only clients of its own origin, so waiting for this page would be in vain.
    if (origin !== location.origin) return null
    // At first it is where it was opened from, and its server may send it on.
    return (await whenThere((client) => isNew(client) && client.url === href)) ?? (await pages()).find(isNew) ?? null
  })
}
