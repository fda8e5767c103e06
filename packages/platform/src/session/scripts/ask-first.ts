import type {} from "../../page/scripts/driver.ts"

/**
 * Runs in a page's own world before anything of the page. What Chromium refuses unasked, or asks for without saying what
 * it is, is asked of the main process first.
 *
 * The page can change every built-in afterwards. So all that is used later is taken here, objects that are handed on have
 * no prototype to inherit from, and what is asked and what is then done come from the same values without a step between.
 */
export const askFirst = (handshake: string): void => {
  const { apply, construct } = Reflect
  const { addEventListener, dispatchEvent } = EventTarget.prototype
  const { defineProperty, getOwnPropertyDescriptor } = Object
  const [Told, Later, Refusal] = [CustomEvent, Promise, DOMException]
  const readDetail = getOwnPropertyDescriptor(CustomEvent.prototype, "detail")?.get as () => string

  const port = new EventTarget()
  if (document.dispatchEvent(new MouseEvent(handshake, { relatedTarget: port, cancelable: true }))) return

  let lastId = 0
  const ask = (question: string, then: (answer: string) => void) => {
    const id = `${++lastId}`
    const hear = (event: Event) => then(apply(readDetail, event, []))
    apply(addEventListener, port, [id, hear, { __proto__: null, once: true }])
    apply(dispatchEvent, port, [new Told("ask", { __proto__: null, detail: `${id} ${question}` } as object)])
  }

  /** Replaces a function by one that looks the same from outside. */
  const replace = (
    holder: object,
    name: string,
    run: (native: () => unknown, self: unknown, args: unknown[]) => unknown,
  ) => {
    const descriptor = getOwnPropertyDescriptor(holder, name)
    if (descriptor?.value === undefined) return
    const handler = { __proto__: null, apply: run } as ProxyHandler<() => unknown>
    defineProperty(holder, name, { ...descriptor, value: new Proxy(descriptor.value, handler) })
  }

  if (globalThis.MediaDevices) {
    const wanted = (value: unknown) => (typeof value === "object" && value !== null ? value : !!value)
    replace(MediaDevices.prototype, "getUserMedia", (native, self, [constraints]) => {
      const given = constraints as MediaStreamConstraints | undefined
      const audio = wanted(given?.audio)
      const video = wanted(given?.video)
      if (!audio && !video) return apply(native, self, [constraints])
      return new Later((resolve, reject) =>
        ask(`media ${audio ? "audio" : ""} ${video ? "video" : ""}`, (answer) => {
          if (answer === "granted") resolve(apply(native, self, [{ __proto__: null, audio, video }]))
          else reject(new Refusal("Permission denied", "NotAllowedError"))
        }),
      )
    })
  }

  if (globalThis.Notification && isSecureContext) {
    let permission = "default"
    const learn = (answer: string) => {
      permission = answer
    }
    ask("notifications check", learn)
    const readNative = getOwnPropertyDescriptor(Notification, "permission")?.get as () => string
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
    // Chromium knows one answer for all partitions.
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
}

/** Runs in our own world of the same document, before the function above. */
export const relayQuestions = (handshake: string): void => {
  let port: EventTarget | undefined
  document.addEventListener(handshake, (event) => {
    event.stopImmediatePropagation()
    if (port) return
    event.preventDefault()
    port = (event as MouseEvent).relatedTarget ?? undefined
    port?.addEventListener("ask", (question) => ferrune.send("ask", (question as CustomEvent<string>).detail))
  })
  ferrune.on("answer", ({ id, answer }: { id: string; answer: string }) =>
    port?.dispatchEvent(new CustomEvent(id, { detail: answer })),
  )

  const shown = /^(https?|about|blob|data|javascript|view-source|filesystem|chrome-extension):/i
  ferrune.listen(navigation as EventTarget, "navigate", (event: NavigateEvent) => {
    const { url } = event.destination
    if (shown.test(url)) return
    event.preventDefault()
    ferrune.send("external", url, "latest")
  })
}
