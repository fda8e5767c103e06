import type {} from "./driver.ts"

/** Remembers what Chromium doesn't say of the windows that a document opens. */
export const witnessOpenings = (): void => {
  const { listen, on } = ferrune
  const FRESH_MS = 5_000
  let clicks: ReadonlyArray<number> = []
  let posted = ""
  const fresh = () => clicks.filter((time) => performance.now() - time < FRESH_MS)

  const click = (event: MouseEvent | KeyboardEvent): void => {
    const isModified = event.ctrlKey || event.metaKey || event.shiftKey || ("button" in event && event.button === 1)
    if (event.isTrusted && isModified) clicks = [...fresh(), performance.now()]
  }
  listen(window, "click", click)
  listen(window, "auxclick", click)
  // Each click is good for one window.
  on("takeClick", () => {
    const [first, ...others] = fresh()
    clicks = others
    return first !== undefined
  })

  // The one event that a form also sends when a script submits it. Its fields may hide the form's own members.
  listen(window, "formdata", ({ target }: Event) => {
    const read = (name: string): unknown => Reflect.get(HTMLFormElement.prototype, name, target)
    if (target instanceof HTMLFormElement && read("method") === "post") posted = String(read("action"))
  })
  on("takePost", (url: string) => {
    const isPosted = posted === url
    posted = ""
    return isPosted
  })
}
