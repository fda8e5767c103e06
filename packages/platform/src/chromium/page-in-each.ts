import type { DevTools, DevToolsSession } from "../devtools.ts"

type Open = (devtools: DevTools) => Promise<DevToolsSession>

/** A page of our own in each Chromium that runs. One that failed to open, or was ended, is opened anew. */
export const pageInEach = (open: Open): Open => {
  const pages = new WeakMap<DevTools, Promise<DevToolsSession>>()
  return (devtools) => {
    const known = pages.get(devtools)
    if (known) return known
    const page = open(devtools)
    const forget = () => pages.delete(devtools)
    page.then(({ closed }) => closed).then(forget, forget)
    pages.set(devtools, page)
    return page
  }
}
