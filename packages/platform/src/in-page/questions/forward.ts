import type { PagePort } from "../../shared/page-port.ts"

/** Chromium would bring the window forward, and not the page in it. */
export const comeForward = ({ ask, replace, apply }: PagePort): void => {
  if (window !== top) return
  const { hasFocus } = Document.prototype
  replace(globalThis, "focus", (native, self, args) => {
    if (!apply(hasFocus, document, [])) ask("forward", true, () => {})
    return apply(native, self, args)
  })
}
