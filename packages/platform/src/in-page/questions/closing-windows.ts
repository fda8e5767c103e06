import type { PagePort } from "../../shared/page-port.ts"

/**
 * Chromium finds a window by its name until it is gone, although it is closing, and whoever closes it. A page that opens it
 * anew gets another one, which is named afterwards.
 */
export const replaceClosingWindows = ({ replace, apply }: PagePort): void => {
  const Ref = WeakRef
  const opened = { __proto__: null } as unknown as Record<string, WeakRef<Window>>
  replace(globalThis, "open", (native, self, args) => {
    const name = args[1] === undefined ? "_blank" : `${args[1]}`
    const last = opened[name]?.deref()
    const isClosing = last?.closed && last.top
    const next = apply(native, self, isClosing ? [args[0], "", args[2]] : args) as Window | null
    if (!next || name[0] === "_") return next
    opened[name] = new Ref(next)
    try {
      if (isClosing) next.name = name
    } catch {
      // A sandboxed page can't reach into it: its window goes without a name.
    }
    return next
  })
}
