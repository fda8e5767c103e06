import type { PagePort } from "./page-port.ts"

/** Chromium refuses notifications of controlled frames unasked, and knows one answer for all partitions. */
export const askForNotifications = ({ ask, hear, replace, apply, refusal }: PagePort): void => {
  if (!globalThis.Notification || !isSecureContext) return
  const { construct, getOwnPropertyDescriptor } = Reflect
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
  replace(Native, "permission", permission, "get")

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
  replace(globalThis, "Notification", (native, self, args, target) => {
    if (!target) return apply(native, self, args)
    if (isOthers()) throw refusal()
    return construct(native, args, target)
  })
  if (globalThis.ServiceWorkerRegistration)
    replace(ServiceWorkerRegistration.prototype, "showNotification", async (native, self, args) => {
      if (isOthers()) throw refusal()
      return apply(native, self, args)
    })
}
