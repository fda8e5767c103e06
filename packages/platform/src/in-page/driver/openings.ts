import type {} from "./driver.ts"

/** Remembers what Chromium doesn't say of the windows that a document opens. */
export const witnessOpenings = (): void => {
  const { listen, on } = ferrune
  const FRESH_MS = 5_000
  /** On a crowded machine many links can wait for their windows. */
  const LINK_FRESH_MS = 60_000
  interface Click {
    readonly time: number
    readonly link: HTMLAnchorElement | undefined
  }
  let clicks: ReadonlyArray<Click> = []
  let posted = ""
  const fresh = () => clicks.filter(({ time, link }) => performance.now() - time < (link ? LINK_FRESH_MS : FRESH_MS))

  const click = (event: MouseEvent | KeyboardEvent): void => {
    const isModified = event.ctrlKey || event.metaKey || event.shiftKey || ("button" in event && event.button === 1)
    // A script clicks for the user too, as link hints do. Chromium ends their activation with the window that comes of it.
    if (!isModified || !(event.isTrusted || navigator.userActivation.isActive)) return
    const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement)
    clicks = [...fresh(), { time: performance.now(), link }]
  }
  listen(window, "click", click)
  listen(window, "auxclick", click)
  // Each click is good for one window. Gives what may be said there of this page.
  on("takeClick", () => {
    const [first, ...others] = fresh()
    clicks = others
    if (first === undefined) return undefined
    if (first.link?.relList.contains("noreferrer")) return "no-referrer"
    return first.link?.referrerPolicy || document.querySelector<HTMLMetaElement>("meta[name=referrer i]")?.content || ""
  })

  // The one event that a form also sends when a script submits it. Its fields may hide the form's own members.
  listen(window, "formdata", ({ target }: Event) => {
    const read = (name: string): unknown => Reflect.get(HTMLFormElement.prototype, name, target)
    if (target instanceof HTMLFormElement && read("method") === "post") posted = String(read("action"))
  })
  on("takePost", (url) => {
    const isPosted = posted === url
    posted = ""
    return isPosted
  })
}
