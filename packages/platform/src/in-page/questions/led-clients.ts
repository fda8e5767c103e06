import type { Replacements } from "../../shared/page-port.ts"

interface Globals {
  readonly Client?: { readonly prototype: object }
  readonly WindowClient: { readonly prototype: object }
}

/** A service worker may lead its site's pages to another address. For a frame in one, Chromium would lead the whole page. */
export const leadPagesAlone = (replace: Replacements["replace"]): void => {
  const { Client, WindowClient } = globalThis as unknown as Globals
  if (!Client) return
  const { apply } = Reflect
  const frameType = Object.getOwnPropertyDescriptor(Client.prototype, "frameType")?.get as () => string
  replace(WindowClient.prototype, "navigate", async (native, self, args) => {
    const type = apply(frameType, self, [])
    if (type === "top-level" || type === "auxiliary") return apply(native, self, args)
    throw new TypeError(`Cannot navigate to URL: ${args[0]}`)
  })
}
