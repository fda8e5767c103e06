import { frameInWindow } from "../../shared/frame-in-window.ts"

/** An honest page says hardly anything to our documents, and what it says in a while may arrive at once where these were busy. */
const MOST_MESSAGES = 1_000
const COUNTED_MS = 1_000

interface Sender {
  readonly page: HTMLIFrameElement
  readonly end: () => void
  count: number
  since: number
}

const senders = new Set<Sender>()

/** A frame can be gone before its message arrives: only the origin still tells whose it was. */
const isFrom = ({ page }: Sender, holder: Window | null, origin: string): boolean =>
  holder === null ? new URL(page.src).origin === origin : page.contentWindow === holder

const count = ({ source, origin }: MessageEvent): void => {
  const holder = source && "parent" in source ? frameInWindow(source) : null
  const now = performance.now()
  for (const sender of senders) {
    if (!isFrom(sender, holder, origin)) continue
    if (now - sender.since > COUNTED_MS) Object.assign(sender, { count: 0, since: now })
    sender.count++
    if (sender.count <= MOST_MESSAGES) continue
    senders.delete(sender)
    sender.end()
  }
}

/**
 * Frames in our window can post to all documents there. Chromium queues that without limit, and whatever else our documents have to
 * do waits behind it. So a page that floods them is ended.
 */
export const endIfFlooding = (page: HTMLIFrameElement, end: () => void): void => {
  for (const sender of senders) if (!sender.page.isConnected) senders.delete(sender)
  senders.add({ page, end, count: 0, since: 0 })
}

export const watchMessages = (target: Window): void => target.addEventListener("message", count, { capture: true })
watchMessages(window)
