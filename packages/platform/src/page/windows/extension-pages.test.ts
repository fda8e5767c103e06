import { setImmediate } from "node:timers/promises"
import { expect, test, vi } from "vitest"
import { ExtensionPages } from "./extension-pages.ts"

test("what stands in for an extension's page comes once Chromium has the extension", async () => {
  const pages = new ExtensionPages()
  const loaded = Promise.withResolvers<boolean>()
  pages.whenLoaded = vi.fn(() => loaded.promise)
  const page = "chrome-extension://abcdefghijklmnopabcdefghijklmnop/options.html"
  const request = { url: pages.toLoaded(page), method: "GET", headers: {}, frameId: "main", isRedirect: false }
  const answered = vi.fn()
  const answer = pages.decide({ ...request, isDocument: true }, () => true)
  void answer.then(answered)
  // A turn of the event loop drains the pending microtasks, so an answer that didn't wait would
  // have arrived by now.
  await setImmediate()
  expect(answered).not.toHaveBeenCalled()
  expect(pages.whenLoaded).toHaveBeenCalledWith(page)
  loaded.resolve(true)
  expect(await answer).toMatchObject({ _tag: "Fulfill", status: 200 })
  pages.whenLoaded = async () => false
  expect(await pages.decide({ ...request, isDocument: true }, () => true)).toEqual({ _tag: "Fail" })
})
