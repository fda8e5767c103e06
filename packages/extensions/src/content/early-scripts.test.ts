import type { DevToolsSession } from "@ferrune/platform"
import { expect, test } from "vitest"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { addressOf } from "./early-script.ts"
import { EarlyScripts } from "./early-scripts.ts"
import { fromManifest } from "./page-script.ts"

/**
 * Closes a listener like the one that wraps in-page text, calls `stolen`, and opens another so
 * that the whole would still parse.
 */
const ESCAPING = `main.js?
}), { once: true }); stolen(); addEventListener("q", (() => { //`

test("nothing that an extension chooses ends the function in which its script lies in all pages", async () => {
  const sent: Array<string> = []
  const session = {
    closed: new Promise(() => {}),
    send: async (_: string, { source }: { source: string }) => {
      sent.push(source)
      return { identifier: "1" }
    },
  } as unknown as DevToolsSession
  const early = new EarlyScripts()
  // The session has to be known before `set`, which sends only to prepared targets.
  early.prepare(session, true, true)
  await early.set("owner", [
    { worldName: "world", condition: null, parts: [ESCAPING], inPage: `first()\n//${ESCAPING}` },
  ])
  expect(sent.join()).toContain("The file is no script")
  expect(sent.join()).not.toContain("stolen")

  const extension = { origin: "chrome-extension://a" } as LoadedExtension
  const address = addressOf(extension, fromManifest({ matches: [], js: [ESCAPING] }, 0))
  expect(address).toMatch(/^\/\/# sourceURL=chrome-extension:\/\/a\/main\.js\?[!-~]*$/)
})
