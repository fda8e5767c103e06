import type { News, Wish } from "../../shared/notice.ts"
import type {} from "../driver/driver.ts"

declare const CHANNEL: string

/**
 * Runs in our own world of a page that may notify, and speaks for its site's frames and workers. A broadcast stays within
 * one origin of one partition, so no other site is heard.
 */
export const relayNotifications = (): void => {
  if (window !== top) return
  let channel: BroadcastChannel | undefined
  const tell = (news: News) => channel?.postMessage(news)
  const hear = ({ data }: MessageEvent<Wish>): void => {
    if (data?.wish === "hello") tell({ news: "permission", isGranted: true })
    else if (data?.wish) ferrune.send("notificationWish", JSON.stringify(data))
  }

  // Before the page, which must not see it.
  const hearWorker = (message: MessageEvent): void => {
    const wished = message.data?.[CHANNEL] as Wish | undefined
    if (!wished) return
    message.stopImmediatePropagation()
    ferrune.send("notificationWish", JSON.stringify(wished))
  }

  ferrune.on("answer", ({ id, answer }) => {
    const isGranted = answer === "granted"
    if (id !== "notifications" || isGranted === (channel !== undefined)) return
    if (isGranted && navigator.serviceWorker) ferrune.listen(navigator.serviceWorker, "message", hearWorker)
    channel ??= Object.assign(new BroadcastChannel(CHANNEL), { onmessage: hear })
    tell({ news: "permission", isGranted })
    if (isGranted) return
    channel.close()
    channel = undefined
  })
  ferrune.on("notificationNews", async (news) => {
    const scope = "notice" in news ? news.notice.scope : undefined
    if (scope === undefined) tell(news)
    else if (news.news !== "show")
      (await navigator.serviceWorker.getRegistration(scope))?.active?.postMessage({ [CHANNEL]: news })
  })
}
