/*
 * Stands in for Chromium's notifications in documents and workers. One function keeps the user's
 * answer for a document, another hears it in a worker over the broadcast channel, and each returns
 * a function that tells whether notifications are allowed. sendNotifications takes such a function
 * and turns what is shown, closed or listed into wishes on the channel. News comes back there by
 * id, or as a message to the service worker, where it becomes an event.
 */
import type { News, Notice, Wish } from "../../shared/notice.ts"
import type { PagePort, Replacements } from "../../shared/page-port.ts"

declare const CHANNEL: string
/** Whether a worker's site may notify already. */
declare const IS_GRANTED: boolean

/** Chromium refuses notifications of controlled frames unasked. Gives whether the user allows them. */
export const askForNotifications = ({ ask, hear, replace, apply }: PagePort): (() => boolean) => {
  if (!globalThis.Notification || !isSecureContext) return () => false
  const Later = Promise
  // What the page reads until the first answer to "check" arrives.
  let told = "default"
  const take = (answer: string) => {
    told = answer
  }
  ask("check", "notifications", take)
  hear("notifications", take)
  replace(Notification, "permission", () => told, "get")
  replace(Notification, "requestPermission", (native, self, [callback]) => {
    // Any other kind of callback is left to the native function, which has its own error for it.
    if (callback !== undefined && typeof callback !== "function") return apply(native, self, [callback])
    return new Later((resolve) =>
      ask("notifications", true, (answer) => {
        // Comes before the promise and the callback, so that both find the new answer in
        // Notification.permission.
        take(answer)
        resolve(answer)
        if (typeof callback === "function") callback(answer)
      }),
    )
  })
  return () => told === "granted"
}

/** Like `askForNotifications` for a worker, which hears the answer from a page of its site. */
export const hearOfNotifications = (replace: Replacements["replace"]) => {
  let isGranted = IS_GRANTED
  const channel = new BroadcastChannel(CHANNEL)
  channel.onmessage = ({ data }: MessageEvent<News>) => {
    if (data.news === "permission") isGranted = data.isGranted
  }
  // A page of the site replies only if it has leave. With no reply, the value the worker started
  // with stands.
  channel.postMessage({ wish: "hello" } satisfies Wish)
  // A worker can't ask the user, so it reads "denied" and never "default".
  replace(Notification, "permission", () => (isGranted ? "granted" : "denied"), "get")
  replace(
    PermissionStatus.prototype,
    "state",
    (native, self) =>
      isGranted && (self as PermissionStatus).name === "notifications" ? "granted" : Reflect.apply(native, self, []),
    "get",
  )
  return () => isGranted
}

/** Has the main process show what a document or worker makes. Without leave, Chromium refuses by itself. */
export const sendNotifications = (replace: Replacements["replace"], isGranted: () => boolean): void => {
  if (!globalThis.Notification || !isSecureContext) return
  const LISTS_WITHIN_MS = 1_000
  const PLAIN = { body: "", tag: "", icon: "", data: null, actions: [] }
  const { apply, construct } = Reflect
  const [Channel, { prototype }] = [BroadcastChannel, Notification]
  const ids = new WeakMap<object, string>()
  // By the id of a notice, or by that of a request for a list. A notice's entry keeps its
  // Notification alive until news of "close" removes it.
  const listeners = new Map<string, (news: News) => void>()
  let channel: BroadcastChannel | undefined

  const wish = (wished: Wish): void => {
    channel ??= Object.assign(new Channel(CHANNEL), {
      onmessage: ({ data }: MessageEvent<News>) => {
        if (data.news === "list") listeners.get(data.id)?.(data)
        else if (data.news && data.news !== "permission") listeners.get(data.notice.id)?.(data)
      },
    })
    channel.postMessage(wished)
  }
  const show = (title: unknown, given: unknown, scope?: string): string => {
    // Leaves a plain copy that can be sent as JSON: functions and undefined members drop out, and
    // a Date in data becomes a string.
    const options = JSON.parse(JSON.stringify(given ?? {})) as NotificationOptions
    // The icon is loaded elsewhere, so "a.png" in a page under /news/ has to become the full
    // address of /news/a.png. One that can't be parsed becomes "".
    if (options.icon) options.icon = URL.parse(options.icon, globalThis.document?.baseURI ?? location.href)?.href ?? ""
    const id = crypto.randomUUID()
    // Only notices of a service worker registration have a scope. By it the relay knows which
    // worker to send the news to, instead of the channel.
    wish({ wish: "show", notice: { id, title: `${title}`, options, ...(scope && { scope }) } })
    return id
  }
  const objectOf = ({ id, title, options }: Notice): Notification => {
    // Own members hide the prototype's getters, which would throw on an object that isn't a real
    // Notification. What was given goes over the defaults, and title and close over both.
    const members = { ...PLAIN, ...options, title, close: () => wish({ wish: "close", id }) }
    return Object.create(prototype, Object.getOwnPropertyDescriptors(members))
  }

  replace(globalThis, "Notification", (native, self, args, target) => {
    // Called without new, the native constructor throws the error that pages know.
    if (!target) return apply(native, self, args)
    const made = construct(native, args, target) as Notification
    if (!isGranted()) return made
    // Chromium refuses the native one and fires "error" on it. This listener is the first, so
    // those the page adds afterwards don't hear of it.
    made.addEventListener("error", (refusal) => refusal.stopImmediatePropagation())
    const id = show(made.title, args[1])
    ids.set(made, id)
    listeners.set(id, ({ news }) => {
      if (news === "close") listeners.delete(id)
      // Only a click has a default action that the page may prevent.
      made.dispatchEvent(new Event(news, { cancelable: news === "click" }))
    })
    return made
  })
  replace(prototype, "close", (native, self, args) => {
    const id = ids.get(self as object)
    // One that was made without leave has no id and closes natively.
    return id === undefined ? apply(native, self, args) : wish({ wish: "close", id })
  })

  const registrations = globalThis.ServiceWorkerRegistration?.prototype ?? {}
  replace(registrations, "showNotification", async (native, self, args) =>
    isGranted() ? void show(args[0], args[1], (self as ServiceWorkerRegistration).scope) : apply(native, self, args),
  )
  replace(registrations, "getNotifications", async (native, self, args) => {
    if (!isGranted()) return apply(native, self, args)
    const id = crypto.randomUUID()
    const notices = await new Promise<ReadonlyArray<Notice>>((resolve) => {
      listeners.set(id, (news) => news.news === "list" && resolve(news.notices))
      // If no answer comes within a second, the page gets an empty list instead of waiting
      // forever.
      setTimeout(resolve, LISTS_WITHIN_MS, [])
      wish({ wish: "list", id, scope: (self as ServiceWorkerRegistration).scope })
    })
    listeners.delete(id)
    const { tag } = (args[0] ?? {}) as GetNotificationOptions
    // A missing or empty tag keeps all, while "mail" keeps only the notices with exactly that tag.
    return notices.filter(({ options }) => !tag || options.tag === tag).map(objectOf)
  })

  // Only a message wakes a service worker that has gone to sleep.
  if ("registration" in globalThis)
    addEventListener("message", (message: MessageEvent & { waitUntil?: (work: unknown) => void }) => {
      const told = message.data?.[CHANNEL] as Extract<News, { notice: Notice }> | undefined
      if (told === undefined) return
      // The worker's own message listeners, added later, must not see this.
      message.stopImmediatePropagation()
      // An event made by script can't keep the worker awake, so its work is hung on the message
      // that woke it.
      const waitUntil = (work: unknown) => message.waitUntil?.(work)
      const members = { notification: objectOf(told.notice), action: told.action, waitUntil }
      // News of "click" becomes "notificationclick", which leadToPages listens for too.
      dispatchEvent(Object.assign(new Event(`notification${told.news}`), members))
    })
}
