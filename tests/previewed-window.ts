import { aroundAll, expect, test } from "vitest"
import { type PreviewPage, withPreviewPage } from "../apps/ui/preview/browser.ts"
import { servePreview } from "../apps/ui/preview/serve.ts"

const SIZE = { width: 1000, height: 800 }

export let address: string
export let page: PreviewPage
aroundAll(async (runTests) => {
  const preview = await servePreview()
  address = preview.address
  await withPreviewPage(address, SIZE, (opened) => {
    page = opened
    return runTests()
  }).finally(() => preview.close())
})

/** Uses the window in a real browser, with the preview in the main process's place. */
export const journey = (name: string, query: string, use: () => Promise<void>, size = SIZE) =>
  test(name, async () => {
    await page.open(`${address}?${query}`, size)
    await page.find(".profile-pane, .little-arc, .mod-window")
    await use()
    expect(page.problems.splice(0)).toEqual([])
  })

export const each = <Value>(selector: string, read: string): Promise<ReadonlyArray<Value>> =>
  page.evaluate(`Array.from(frames[0].document.querySelectorAll(${JSON.stringify(selector)}), (e) => ${read})`)

export const shown = (selector: string) => each<string>(selector, "e.textContent")

/** Waits until nothing moves any more but what loads. */
export const atRest = () =>
  page.until(`frames[0].document.getAnimations().every(({ effect }) => effect.getTiming().iterations === Infinity)`)

/** Ends when the window shows what came of them: it would undo what is done next. */
export const expectSent = async (...commands: ReadonlyArray<object>) => {
  await page.until(`preview.sent.length >= ${commands.length}`)
  expect(await page.sent()).toEqual(commands)
  await page.evaluate(`new Promise((shown) => {
    setTimeout(() => requestAnimationFrame(() => requestAnimationFrame(() => shown(1))), 5)
  })`)
}
