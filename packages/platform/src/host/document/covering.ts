const CHECK_MS = 100

/** Whether the keyboard is in an interface document that lies above this page. The page must then leave both alone. */
export const isCovered = (page: HTMLElement): boolean => {
  const focused = document.activeElement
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
