import type { PagePort } from "./page-port.ts"

/** Chromium refuses notifications of controlled frames unasked, and knows one answer for all partitions. */
export const askForNotifications = ({ ask, hear, replace, apply, refusal }: PagePort): void => {
  if (!globalThis.Notification || !isSecureContext) return
  const { construct, defineProperty, getOwnPropertyDescriptor } = Reflect
  const [Later, Native] = [Promise, Notification]
  const readNative = getOwnPropertyDescriptor(Native, "permission")?.get as () => string
  const isGrantedToSite = () => apply(readNative, Native, []) === "granted"

  let told: string | undefined
  const take = (answer: string) => {
    told = answer
  }
  ask("check notifications", take)
  hear("notifications", take)
  const permission = () => told ?? (isGrantedToSite() ? "granted" : "default")
  defineProperty(Native, "permission", { get: permission, enumerable: true, configurable: true })

  replace(Native, "requestPermission", (_native, _self, [callback]) => {
    return new Later((resolve) =>
      ask("notifications", (answer) => {
        take(answer)
        resolve(answer)
        if (typeof callback === "function") callback(answer)
      }),
    )
  })

  /** What Chromium would show, because the site is allowed it elsewhere. */
  const isOthers = () => permission() !== "granted" && isGrantedToSite()
  const make = (native: typeof Notification, args: [string], target: () => void) => {
    if (isOthers()) throw refusal()
    return construct(native, args, target)
  }
  globalThis.Notification = new Proxy(Native, { __proto__: null, construct: make } as ProxyHandler<typeof Notification>)
  Native.prototype.constructor = Notification
  if (globalThis.ServiceWorkerRegistration)
    replace(ServiceWorkerRegistration.prototype, "showNotification", async (native, self, args) => {
      if (isOthers()) throw refusal()
      return apply(native, self, args)
    })
}
