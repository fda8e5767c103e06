import { setTimeout as wait } from "node:timers/promises"
import { vi } from "vitest"
import type { DrivenBrowser } from "./driver.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { boxInWindow, userOf } from "./user.ts"

export const PICTURE = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='300' height='200'/>"

/** Gives a page a picture and a misspelled word, and has it note what is pasted there. */
export const fillForMenus = async (browser: DrivenBrowser, tab: string) => {
  const user = userOf(() => browser)
  const { isAsked } = questionsOf(() => browser)
  await browser.runInPage(
    tab,
    `document.body.innerHTML = \`<img src="${PICTURE}"><h1 contenteditable>recieve</h1>\`
    onpointermove = ({ target }) => { pointedAt = target.localName }
    addEventListener("paste", (event) => {
      event.preventDefault()
      pasted = event.clipboardData.getData("text") || event.clipboardData.items[0]?.type
    }); 0`,
  )
  const openMenu = async (element: "img" | "h1") => {
    const { x, y } = await vi.waitFor(() => boxInWindow(browser, tab, element), PATIENCE)
    // Until the page is drawn, and while a menu leaves, a click there goes elsewhere.
    await browser.runInPage(tab, "pointedAt = ''")
    await eventually(async () => {
      await user.move(x + 20, y + 20)
      return browser.runInPage(tab, "pointedAt")
    }, element)
    // A press in a page that is only just there can be lost.
    await eventually(async () => {
      await user.click(x + 20, y + 20, "right")
      await wait(500)
      return isAsked()
    }, true)
  }
  return { openMenu, run: (code: string) => browser.runInPage(tab, code) }
}
