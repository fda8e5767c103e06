import { LAST_WORDS } from "../../shared/content-setup.ts"

/**
 * Chromium hears nothing more of a document once the next one is there, though that still runs what is to be done as it goes. Only
 * its requests go out, and the main process takes this one. None of the page's workers sees what comes from a world beside it.
 */
export const makeLastWords = (files: string) => {
  const { fetch } = globalThis
  let secret: string | undefined
  let isGoing = false
  addEventListener("pagehide", () => {
    isGoing = true
  })
  addEventListener("pageshow", () => {
    isGoing = false
  })
  return {
    open: (given: string) => {
      secret = given
    },
    say: (call: string) => {
      if (!isGoing || secret === undefined) return
      const request = { method: "POST", mode: "no-cors", keepalive: true, body: secret + call } as const
      fetch(files + LAST_WORDS, request).catch(() => {})
    },
  }
}
