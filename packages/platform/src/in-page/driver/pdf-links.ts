type Keys = Pick<MouseEventInit, "ctrlKey" | "shiftKey">

const FOLLOWED = "ferrunefollowed"

/**
 * Runs in the own world of Chromium's viewer for PDFs. That has Chromium's tabs follow a link, and none of them is ours: it would
 * open a window of Chromium's own, or nothing.
 */
export const takeLinks = (): void => {
  const follow = (href: string, keys: Keys = {}): void => {
    // Only the document that goes there itself notices that an address is for another application.
    const target = href.startsWith("mailto:") ? "_self" : "_top"
    const link = Object.assign(document.createElement("a"), { href, target, rel: "noreferrer" })
    document.body.append(link)
    link.dispatchEvent(new MouseEvent(FOLLOWED, { bubbles: true, ...keys }))
    link.remove()
  }
  const { tabs, windows } = (globalThis as unknown as { chrome: Record<"tabs" | "windows", object> }).chrome
  Object.assign(tabs, {
    // The viewer was told that it lies in no tab, and then leads none.
    TAB_ID_NONE: undefined,
    update: (_: number, { url }: { url: string }) => follow(url),
    create: ({ url, active }: { url: string; active: boolean }) => follow(url, { ctrlKey: true, shiftKey: active }),
  })
  Object.assign(windows, { create: ({ url }: { url: string }) => follow(url, { shiftKey: true }) })
}

/** In a world of ours: only there does Chromium take a script's word for the keys that are held down. */
export const clickLinks = (): void =>
  addEventListener(FOLLOWED, (event) => event.target?.dispatchEvent(new MouseEvent("click", event as MouseEventInit)))
