import { helper } from "../chromium/helper-extension.ts"
import type { DevTools } from "../devtools.ts"

/** Chromium pauses a download only for an extension. `guid` is part of the name under which it saves the download. */
export const controlDownload = async (devtools: DevTools, action: "pause" | "resume", guid: string): Promise<void> => {
  const page = await helper.page(devtools)
  const { exceptionDetails } = await page.send("Runtime.evaluate", {
    expression: `chrome.downloads.search({ state: "in_progress" }).then((downloads) => {
      const found = downloads.find(({ filename }) => filename.includes(${JSON.stringify(guid)}))
      return found && chrome.downloads.${action}(found.id).catch(async (cause) => {
        // It may have ended meanwhile.
        if ((await chrome.downloads.search({ id: found.id, state: "in_progress" })).length > 0) throw cause
      })
    })`,
    awaitPromise: true,
  })
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
}
