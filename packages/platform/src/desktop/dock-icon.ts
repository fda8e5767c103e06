import { readFileSync } from "node:fs"
import type { Chromium } from "../chromium/chromium.ts"
import type { DevToolsSession } from "../devtools.ts"

const pictureIn = (path: string): string | undefined => {
  try {
    return readFileSync(path, "base64") || undefined
  } catch (cause) {
    console.warn("A picture for the dock can't be read", cause)
    return undefined
  }
}

/** Gives the browser another icon in the dock; answers false where there is no dock, or no picture. */
export const makeDockIcon = (
  chromium: Pick<Chromium, "whenStarted">,
  platform = process.platform,
): ((path: string) => boolean) => {
  if (platform !== "darwin") return () => false
  let image: string | undefined
  let browser: DevToolsSession | undefined
  const show = (): void => {
    if (image === undefined) return
    browser?.send("Browser.setDockTile", { image }).catch((cause) => console.warn("The dock keeps its icon", cause))
  }
  // Each Chromium begins with an icon of its own.
  chromium.whenStarted((devtools) => {
    browser = devtools.browser
    show()
  })
  return (path) => {
    const picture = pictureIn(path)
    if (picture === undefined) return false
    image = picture
    show()
    return true
  }
}
