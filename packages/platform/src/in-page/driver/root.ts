import type {} from "./driver.ts"

/** A document without a root element gets no key events. */
export const reportRoot = (): void => {
  const tell = () => ferrune.send("hasRoot", document.documentElement !== null, "latest")
  new MutationObserver(tell).observe(document, { childList: true })
  tell()
}
