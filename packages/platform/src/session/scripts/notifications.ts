import type { PagePort } from "./page-port.ts"

/** Chromium refuses notifications of controlled frames unasked, and knows one answer for all partitions. */
export const askForNotifications = ({ ask, replace, apply }: PagePort): void => {
  if (!globalThis.Notification || !isSecureContext) return
  const { construct } = Reflect
  const { defineProperty, getOwnPropertyDescriptor } = Object
  const Later = Promise
  const readNative = getOwnPropertyDescriptor(Notification, "permission")?.get as () => string

  let permission = "default"
  ask("notifications check", (answer) => {
    permission = answer
  })
  replace(Notification, "requestPermission", (_native, _self, [callback]) => {
    return new Later((resolve) =>
      ask("notifications", (answer) => {
        permission = answer
        if (typeof callback === "function") callback(answer)
        resolve(answer)
      }),
    )
  })
  defineProperty(Notification, "permission", { get: () => permission, enumerable: true, configurable: true })

  const make = (native: typeof Notification, args: [string], target: () => void) => {
    if (permission !== "granted" && apply(readNative, native, []) === "granted")
      throw new TypeError("Illegal constructor")
    return construct(native, args, target)
  }
  const handler = { __proto__: null, construct: make } as ProxyHandler<typeof Notification>
  globalThis.Notification = new Proxy(Notification, handler)

  replace(Permissions.prototype, "query", (native, self, args) => {
    const name = (args[0] as { name?: unknown } | undefined)?.name
    const answer = apply(native, self, args) as Promise<PermissionStatus>
    if (name !== "notifications") return answer
    const state = () => (permission === "default" ? "prompt" : permission)
    return answer.then((status) => defineProperty(status, "state", { get: state }))
  })
}
