const CHECK_MS = 100

/** A document that takes the keyboard from a page by itself leaves that page as `activeElement`. */
let withKeyboard: HTMLIFrameElement | undefined

export const watchKeyboard = (frame: HTMLIFrameElement): void => {
  frame.contentWindow?.addEventListener("focus", () => {
    withKeyboard = frame
  })
  frame.contentWindow?.addEventListener("blur", () => {
    if (withKeyboard === frame) withKeyboard = undefined
  })
}

export const focusedView = (): Element | null => (withKeyboard?.isConnected ? withKeyboard : document.activeElement)

/** Whether the keyboard is in an interface document that lies above this page. The page must then leave both alone. */
export const isCovered = (page: HTMLElement): boolean => {
  const focused = focusedView()
  return (
    focused instanceof HTMLIFrameElement &&
    page.style.visibility === "visible" &&
    Number(focused.style.zIndex) > Number(page.style.zIndex)
  )
}

/** Runs at once, or when the page is no longer covered; never for a page that is gone by then. */
export const whenUncovered = (page: HTMLElement, run: () => void): void => {
  if (!page.isConnected) return
  if (isCovered(page)) setTimeout(whenUncovered, CHECK_MS, page, run)
  else run()
}

const boxOf = ({ style }: HTMLElement): DOMRect =>
  new DOMRect(...[style.left, style.top, style.width, style.height].map((length) => Number.parseFloat(length)))

const liesOver = (upper: HTMLElement, lower: HTMLElement): boolean => {
  if (upper.style.visibility !== "visible" || Number(upper.style.zIndex) <= Number(lower.style.zIndex)) return false
  const [outer, inner] = [boxOf(upper), boxOf(lower)]
  return (
    outer.left <= inner.left && outer.top <= inner.top && outer.right >= inner.right && outer.bottom >= inner.bottom
  )
}

/** Whether an interface document lies over all of this view, wherever the keyboard is. No pointer reaches it then. */
export const isBuried = (view: HTMLElement): boolean =>
  view.style.visibility === "visible" && [...document.querySelectorAll("iframe")].some((frame) => liesOver(frame, view))

/** Whether another page lies over all of it: programs work in pages behind the one that the user is on. */
const isBehindPage = (page: HTMLElement): boolean =>
  [...document.querySelectorAll<HTMLElement>(".view:not(iframe)")].some((other) => liesOver(other, page))

/** Whether this page is what the user has before them. */
export const isInFront = (page: HTMLElement): boolean =>
  page.style.visibility === "visible" && !isCovered(page) && !isBuried(page) && !isBehindPage(page)

/** After views were placed. Those that were buried by it hear "buried". */
export const followBurials = (): void => {
  for (const view of document.querySelectorAll<HTMLElement>(".view")) {
    if (isBuried(view) === view.classList.contains("buried")) continue
    const isNow = view.classList.toggle("buried")
    // Tab would lead to where nothing is seen.
    if (view instanceof HTMLIFrameElement) view.tabIndex = isNow ? -1 : 0
    if (isNow) view.dispatchEvent(new Event("buried"))
  }
}
