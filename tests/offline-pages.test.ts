import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { setTimeout as wait } from "node:timers/promises"
import { activeTabOf, quarnPilots } from "@ferrune/protocol"
import { expect, test } from "vitest"
import { PAGE_DIGESTS } from "../apps/shell/src/features/offline-pages/page-digests.ts"
import { PAGES_FOLDER } from "../apps/shell/src/features/offline-pages/pages-folder.ts"
import { quarnDocument } from "../apps/shell/src/features/offline-pages/quarn-document.ts"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { eventually } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { boxInWindow, userOf } from "./user.ts"

const folder = freshFolder()
let browser: DrivenBrowser
const { press, type, click } = userOf(() => browser)

/** The pages as the browser serves them, at addresses that a tab can load: no test can look into the dialog's frame. */
const answer = quarnDocument({ folder: PAGES_FOLDER, digests: PAGE_DIGESTS })
const asked: Array<string> = []
const server = createServer(async ({ url = "", method = "" }, response) => {
  asked.push(url)
  const pilot = quarnPilots.find(({ id }) => url === `/${id}`)
  const document = await answer({ url: pilot?.url ?? url, method })
  response.writeHead(document.status, Object.fromEntries(document.headers)).end(await document.text())
})

const inPage = async (code: string) => browser.runInPage((await browser.state()).activeTabId ?? "", code)
const open = async (page: string) => {
  await browser.send({ _tag: "OpenTab", input: `http://127.0.0.1:${(server.address() as AddressInfo).port}/${page}` })
  await browser.until(page, (state) => activeTabOf(state)?.title === `Ferrune · Quarn ${page}`)
  await eventually(() => inPage("document.hasFocus()"), true)
}

const setUp = async () => {
  await once(server.listen(0, "127.0.0.1"), "listening")
  browser = await DrivenBrowser.start(folder.path, "--ferrune-pilot=caisse")
}
const tearDown = async () => {
  await browser.quit()
  server.close().closeAllConnections()
  folder.remove()
}
share(setUp, tearDown)

const otherWindows = (code: string) => browser.ask({ _tag: "RunInOtherWindows", code })

test("the command line opens a page in a window and a session of its own, where it reaches nothing", async () => {
  const inOfflinePage = (code: string) =>
    otherWindows(`document.querySelector("controlledframe")?.executeScript({ code: ${JSON.stringify(code)} })`)
  await eventually(() => otherWindows("document.title"), ["Ferrune · Caisse"])
  await eventually(
    () => inOfflinePage("[document.title, origin, document.hasFocus()]"),
    [[["Ferrune · Quarn caisse", "null", true]]],
  )
  expect(await otherWindows(`document.querySelector("controlledframe").partition`)).toEqual(["ferrune-offline-caisse"])

  const outside = `http://127.0.0.1:${(server.address() as AddressInfo).port}/outside`
  await inOfflinePage(`document.body.append(
    Object.assign(new Image(), { src: "${outside}" }),
    Object.assign(document.createElement("iframe"), { src: "${outside}" }),
    Object.assign(document.createElement("a"), { href: "${outside}", id: "out" }),
    Object.assign(document.createElement("a"), { href: "${outside}", id: "beside", target: "_blank" }),
  ), out.click(), beside.click(), open("${outside}"), fetch("${outside}")`)
  await wait(500)
  await eventually(() => inOfflinePage("document.title"), [["Ferrune · Quarn caisse"]])
  expect(asked).toEqual([])

  // A sale that was begun stays.
  const inWindow = userOf(() => browser, 1)
  await inOfflinePage(`document.querySelector('[data-act^="prod:"]').click()`)
  await inWindow.press("Escape")
  await eventually(
    () => inOfflinePage(`document.querySelector("[role=status]").textContent`),
    [["Ticket en cours · Terminez ou retirez les articles"]],
  )
  const questions = questionsOf(() => browser, 1)
  await inWindow.click(300, 300)
  const close = () =>
    otherWindows(`document.querySelector("iframe").contentDocument.querySelector("[aria-label=Close]").click()`)
  await close()
  expect(await questions.answer("Stay")).toContain("Leave this site?")
  await inOfflinePage(`document.querySelector('[data-act^="qdec:"]').click()`)
  await inWindow.press("Escape")
  await eventually(() => otherWindows("1"), [])
})

test("the new-tab page opens a page in the dialog, which has the keys and closes on Escape", async () => {
  await browser.send({ _tag: "ShowFerruneHome" })
  await browser.untilShown("Quarn Native")
  await browser.run(`document.querySelector("[data-pilot=tools]").click()`)
  const shown = `(() => {
    const dialog = document.querySelector("dialog")
    return dialog && [dialog.querySelector("iframe").title, dialog.querySelector("[role=status]").hidden]
  })()`
  await eventually(() => browser.run(shown), ["Quarn · Outils", true])
  await browser.run(`[...document.querySelectorAll("dialog button")].find((b) => b.textContent === "Gestion").click()`)
  await eventually(() => browser.run(shown), ["Quarn · Gestion", true])
  await eventually(() => browser.run("document.activeElement.tagName"), "IFRAME")
  await press("Escape")
  await eventually(() => browser.run(shown), null)
})

test("a training sale goes from the first article to its receipt", async () => {
  await open("caisse")
  const tap = async (action: string) => {
    const control = `document.querySelector('[data-act="${action}"]:not(:disabled, [data-unavailable])')`
    await eventually(() => inPage(`${control} !== null`), true)
    await inPage(`${control}.click()`)
  }
  const shows = (text: string) =>
    eventually(() => inPage(`document.body.innerText.replace(/\\s/g, " ").includes(${JSON.stringify(text)})`), true)
  await tap("custom")
  await type("Bougies")
  await eventually(() => inPage(`document.querySelector("#cust-name").value`), "Bougies")
  await press("Escape")
  const [baguette] = (await inPage(`[...document.querySelectorAll(".prod")].map(({ dataset }) => dataset.act)`)) as [
    string,
  ]
  for (const action of [baguette, baguette, "discount"]) await tap(action)
  await press("Escape")
  await eventually(() => inPage(`document.querySelector(".sheet")`), null)
  for (const action of ["discount", "disc:pct:10", "topay", "pm:cash"]) await tap(action)
  for (const key of ["5", "cash-ok", "settle"]) await tap(key === "5" ? "padk:5" : key)
  await shows("TOTAL 2,34 €")
  await shows("Espèces (rendu 2,66 €)")
  await tap("receipt-new")
  await shows("Total 0,00 €")
})

test("a double click that closes a sheet of the training till presses nothing beneath it", async () => {
  await open("caisse")
  await inPage(`document.head.insertAdjacentHTML("beforeend", "<style>.prod { position: fixed; inset: 0 }</style>")`)
  await inPage(`document.querySelector('[data-act="custom"]').click()`)
  await eventually(() => inPage(`document.querySelector(".sheet") !== null`), true)
  const { x, y } = await boxInWindow(browser, (await browser.state()).activeTabId ?? "", '[data-act="sheet:close"]')
  for (const _ of [1, 2]) await click(x + 9, y + 9)
  expect(await inPage(`document.querySelector(".sheet")`)).toBeNull()
})

test("the calculators answer while one types, and keep what was typed", async () => {
  await open("tools")
  const totals = () =>
    inPage(`[...document.querySelectorAll("#tva-results dd")].map((dd) => dd.innerText.replace(/\\s/g, " "))`)
  await eventually(totals, ["100,00 €", "20,00 €", "120,00 €"])
  const press = (text: string) =>
    inPage(
      `[...document.querySelectorAll("button")].find((button) => button.innerText === ${JSON.stringify(text)}).click()`,
    )
  await inPage(`document.querySelector("#tva-amount").select()`)
  await type("12,5")
  await eventually(totals, ["12,50 €", "2,50 €", "15,00 €"])
  await press("Marge")
  await press("TVA")
  expect(await inPage(`document.querySelector("#tva-amount").value`)).toBe("12,5")
})
