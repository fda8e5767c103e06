/*
 * Checks the offline pages in three places: in a window opened from the command line, in the
 * dialog of the new-tab page, and in a plain tab. For the tab, a local server passes requests on
 * to `quarnDocument` and notes their addresses in `asked`. The first test expects that list to be
 * empty and nothing ever empties it, so it has to run before the tests that call `open`. The later
 * tests load a page, send it keys, presses or named steps, and poll its visible text until it
 * matches.
 */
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
import { taking } from "./steps.ts"
import { boxInWindow, userOf } from "./user.ts"

const folder = freshFolder()
let browser: DrivenBrowser
/**
 * Takes a function rather than the browser, which doesn't exist until `setUp` has run.
 */
const { press, type, click } = userOf(() => browser)

/** The pages as the browser serves them, at addresses that a tab can load: no test can look into the dialog's frame. */
const answer = quarnDocument({ folder: PAGES_FOLDER, digests: PAGE_DIGESTS })
const asked: Array<string> = []
const server = createServer(async ({ url = "", method = "" }, response) => {
  asked.push(url)
  // A short path such as /caisse stands for the page's own address. Anything else goes on
  // unchanged, and `quarnDocument` decides what to answer.
  const pilot = quarnPilots.find(({ id }) => url === `/${id}`)
  const document = await answer({ url: pilot?.url ?? url, method })
  // Status and headers are passed on with the text, so that the page in a tab is under the same
  // rules its headers set elsewhere.
  response.writeHead(document.status, Object.fromEntries(document.headers)).end(await document.text())
})

const inPage = async (code: string) => browser.runInPage((await browser.state()).activeTabId ?? "", code)
const open = async (page: string) => {
  await browser.send({ _tag: "OpenTab", input: `http://127.0.0.1:${(server.address() as AddressInfo).port}/${page}` })
  await browser.until(page, (state) => activeTabOf(state)?.title === `Ferrune · Quarn ${page}`)
  // Keys go to the document that has the focus, so typing before this would be lost.
  await eventually(() => inPage("document.hasFocus()"), true)
}

/**
 * The server has to listen before a test reads its port. The switch makes the browser open the
 * till's window at its start, which the first test relies on.
 */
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

/**
 * Gives a list with one result for each window besides the main one, so an empty list means that
 * there is none.
 */
const otherWindows = (code: string) => browser.ask({ _tag: "RunInOtherWindows", code })

test("the command line opens a page in a window and a session of its own, where it reaches nothing", async () => {
  // The page is in a frame of that window, so the code is sent on as a quoted string. Results come
  // nested: a list for the windows, in it a list for the frames, and in that the value.
  const inOfflinePage = (code: string) =>
    otherWindows(`document.querySelector("controlledframe")?.executeScript({ code: ${JSON.stringify(code)} })`)
  await eventually(() => otherWindows("document.title"), ["Ferrune · Caisse"])
  // The origin "null" is an opaque one: the page shares no storage or access with any site.
  await eventually(
    () => inOfflinePage("[document.title, origin, document.hasFocus()]"),
    [[["Ferrune · Quarn caisse", "null", true]]],
  )
  expect(await otherWindows(`document.querySelector("controlledframe").partition`)).toEqual(["ferrune-offline-caisse"])

  // This is the test's own server, so whatever gets out of the page leaves a trace in `asked`.
  const outside = `http://127.0.0.1:${(server.address() as AddressInfo).port}/outside`
  // Six ways out are tried: an image, a frame, a link, a link to a new tab, `open` and `fetch`.
  // The two links are reached through their ids, which are globals of the page.
  await inOfflinePage(`document.body.append(
    Object.assign(new Image(), { src: "${outside}" }),
    Object.assign(document.createElement("iframe"), { src: "${outside}" }),
    Object.assign(document.createElement("a"), { href: "${outside}", id: "out" }),
    Object.assign(document.createElement("a"), { href: "${outside}", id: "beside", target: "_blank" }),
  ), out.click(), beside.click(), open("${outside}"), fetch("${outside}")`)
  // That nothing arrives can't be waited for, so a late request gets half a second to show up.
  await wait(500)
  // The link without a target would have replaced the page, had it been followed.
  await eventually(() => inOfflinePage("document.title"), [["Ferrune · Quarn caisse"]])
  expect(asked).toEqual([])

  // A sale that was begun stays.
  const inWindow = userOf(() => browser, 1)
  await inOfflinePage(`document.querySelector('[data-act^="prod:"]').click()`)
  // With an article in the sale, Escape has to leave the window open and say why.
  await inWindow.press("Escape")
  await eventually(
    () => inOfflinePage(`document.querySelector("[role=status]").textContent`),
    [["Ticket en cours · Terminez ou retirez les articles"]],
  )
  const questions = questionsOf(() => browser, 1)
  // Chromium asks before leaving only when the user has touched the page, and the presses made by
  // script don't count as that.
  await inWindow.click(300, 300)
  const close = () =>
    otherWindows(`document.querySelector("iframe").contentDocument.querySelector("[aria-label=Close]").click()`)
  await close()
  expect(await questions.answer("Stay")).toContain("Leave this site?")
  // Takes the article off again. The sale is empty then, so the next Escape closes the window
  // without a question.
  await inOfflinePage(`document.querySelector('[data-act^="qdec:"]').click()`)
  await inWindow.press("Escape")
  await eventually(() => otherWindows("1"), [])
})

test("the new-tab page opens a page in the dialog, which has the keys and closes on Escape", async () => {
  await browser.send({ _tag: "ShowFerruneHome" })
  await browser.untilShown("Quarn Native")
  await browser.run(`document.querySelector("[data-pilot=tools]").click()`)
  // Null while there is no dialog; otherwise the title of its frame, and whether the notice is
  // hidden.
  const shown = `(() => {
    const dialog = document.querySelector("dialog")
    return dialog && [dialog.querySelector("iframe").title, dialog.querySelector("[role=status]").hidden]
  })()`
  await eventually(() => browser.run(shown), ["Quarn · Outils", true])
  await browser.run(`[...document.querySelectorAll("dialog button")].find((b) => b.textContent === "Gestion").click()`)
  await eventually(() => browser.run(shown), ["Quarn · Gestion", true])
  // Escape is pressed inside the frame, so the dialog has to hear of it from there.
  await eventually(() => browser.run("document.activeElement.tagName"), "IFRAME")
  await press("Escape")
  await eventually(() => browser.run(shown), null)
})

test("a training sale goes from the first article to its receipt", async () => {
  await open("caisse")
  // Waits until the control is there and can be used, since the page may still be drawing what the
  // previous tap led to.
  const tap = async (action: string) => {
    const control = `document.querySelector('[data-act="${action}"]:not(:disabled, [data-unavailable])')`
    await eventually(() => inPage(`${control} !== null`), true)
    await inPage(`${control}.click()`)
  }
  // Turns each kind of space into a plain one, as amounts may have a no-break space before the €.
  // The backslash is doubled because the code passes through a template string first.
  const shows = (text: string) =>
    eventually(() => inPage(`document.body.innerText.replace(/\\s/g, " ").includes(${JSON.stringify(text)})`), true)
  await tap("custom")
  await type("Bougies")
  await eventually(() => inPage(`document.querySelector("#cust-name").value`), "Bougies")
  await press("Escape")
  // The first article on the page, whichever it is, is tapped twice below.
  const [baguette] = (await inPage(`[...document.querySelectorAll(".prod")].map(({ dataset }) => dataset.act)`)) as [
    string,
  ]
  for (const action of [baguette, baguette, "discount"]) await tap(action)
  await press("Escape")
  await eventually(() => inPage(`document.querySelector(".sheet")`), null)
  // Two articles of 1,30 € make 2,60 €, and 10% off leaves 2,34 €. The 5 € given in cash then
  // bring 2,66 € back.
  for (const action of ["discount", "disc:pct:10", "topay", "pm:cash"]) await tap(action)
  for (const key of ["5", "cash-ok", "settle"]) await tap(key === "5" ? "padk:5" : key)
  await shows("TOTAL 2,34 €")
  await shows("Espèces (rendu 2,66 €)")
  await tap("receipt-new")
  await shows("Total 0,00 €")
})

test("a double click that closes a sheet of the training till presses nothing beneath it", async () => {
  await open("caisse")
  // The articles now cover the whole window, so a press that gets past the sheet is sure to hit
  // one.
  await inPage(`document.head.insertAdjacentHTML("beforeend", "<style>.prod { position: fixed; inset: 0 }</style>")`)
  await inPage(`document.querySelector('[data-act="custom"]').click()`)
  await eventually(() => inPage(`document.querySelector(".sheet") !== null`), true)
  const { x, y } = await boxInWindow(browser, (await browser.state()).activeTabId ?? "", '[data-act="sheet:close"]')
  // The first press closes the sheet, and the second lands on the same spot, where an article now
  // lies. Both are 9 pixels inside the button's corner.
  for (const _ of [1, 2]) await click(x + 9, y + 9)
  expect(await inPage(`document.querySelector(".sheet")`)).toBeNull()
})

/** Takes the steps of each line, after which the page has to show what stands beside them. */
const walk = async (parts: string, lines: ReadonlyArray<readonly [steps: ReadonlyArray<string>, shown: string]>) => {
  // Hidden parts are left out, so the panels of calculators that aren't chosen don't add to the
  // text. Runs of spaces, also no-break ones, become one.
  const shown = `[...document.querySelectorAll(${JSON.stringify(parts)})]
    .filter((one) => one.checkVisibility()).map((one) => one.innerText.replace(/\\s+/g, " ")).join(" · ")`
  for (const [steps, expected] of lines) {
    // A line without steps just checks what is already there.
    await inPage(taking(...steps))
    await eventually(() => inPage(shown), expected)
  }
}

test("each calculator answers what one types and chooses in it, and keeps that", async () => {
  await open("tools")
  const results = ":is(dd, b)[id], output"
  await walk(results, [[[], "100,00 € · 20,00 € · 120,00 €"]])
  // With the old amount selected, typing replaces it instead of adding to it.
  await inPage(`document.querySelector("#tva-amount").select()`)
  await type("12,5")
  // The lines build on each other, so none can be moved alone. At 8%, 12,50 € becomes 13,50 €;
  // taken over as the new amount, that gives 14,58 €, and read the other way 12,50 € again. A
  // margin carried over is the rounded one: 50 € at 66.7% is 50 / 0.333, or 150,15 €, not 150 €.
  // With costs, 15 000 less 2 000 is 30% above 10 000, earned back in 12 × 10 / 13, or 9.2 months.
  // The last lines return to earlier calculators, which have kept their values.
  await walk(results, [
    [[], "12,50 € · 2,50 € · 15,00 €"],
    [["Taux de TVA = 10% - Taux intermédiaire"], "12,50 € · 1,25 € · 13,75 €"],
    [["Taux de TVA = Taux personnalisé", "Taux personnalisé (%) = 8"], "12,50 € · 1,00 € · 13,50 €"],
    [["Utiliser TTC"], "13,50 € · 1,08 € · 14,58 €"],
    [["TTC → HT"], "12,50 € · 1,00 € · 13,50 €"],

    [["Marge", "Prix de vente TTC = 100", "Prix d'achat HT = 60"], "40.0% · 60,00 € · 100,00 € · 40,00 € · 1.67x"],
    [
      ["Marge → Prix", "Prix d'achat HT = 50", "Marge souhaitée (%) = 75"],
      "75.0% · 50,00 € · 200,00 € · 150,00 € · 4.00x",
    ],
    [["Utiliser prix vente", "Utiliser prix achat", "Coefficient → Prix"], ""],
    [["Coefficient multiplicateur = 3"], "66.7% · 50,00 € · 150,00 € · 100,00 € · 3.00x"],
    [["Utiliser marge", "Prix → Marge"], "75.0% · 50,00 € · 200,00 € · 150,00 € · 4.00x"],
    [["Marge → Prix"], "66.7% · 50,00 € · 150,15 € · 100,15 € · 3.00x"],

    [
      ["ROI", "Investissement initial = 10000", "Revenus générés = 15000"],
      "+50.0% · 15 000,00 € · 10 000,00 € · 20 jours · 20 jours",
    ],
    [
      ["Coûts d'exploitation = 2000", "Période (mois) = 12"],
      "+30.0% · 13 000,00 € · 10 000,00 € · 9.2 mois · 9.2 mois",
    ],

    [["Unités", "Valeur à convertir = 2"], "6,56168 ft"],
    [["Unité de départ = Kilomètre (km)", "Unité de destination = Mètre (m)"], "2 000 m"],
    [["Inverser les unités"], "2 km"],
    [["Poids", "Valeur à convertir = 1", "Tonnes → Livres"], "2 204,62442 lb"],
    [["Longueur"], "2 km"],

    [["Marge"], "66.7% · 50,00 € · 150,15 € · 100,15 € · 3.00x"],
    [["TVA"], "12,50 € · 1,00 € · 13,50 €"],
  ])
})

test("the week leads to its tasks and messages and back, until it is refreshed or begun anew", async () => {
  await open("manage")
  const place = "h1, .entry:first-of-type"
  // Shown are the heading and the first entry. After "À jour" the lists are empty and the heading
  // stands alone, until "Tout" brings the entries back. Refreshing raises the team's unread
  // messages from 3 to 5, and beginning anew restores 3.
  await walk(place, [
    [["Messages"], "Bonjour, Camille · Équipe produit 3 09:45"],
    [["Studio graphique"], "Studio graphique · 2 messages non lus 09:12"],
    [["Retour à l’accueil", "Tâches"], "Bonjour, Camille · Devis Valider les maquettes En retard · Hier"],
    [["Préparer le lancement"], "Mes tâches · Devis Valider les maquettes Hier"],
    [["Retour à l’accueil", "À jour", "Voir les messages"], "Messages non lus"],
    [["Retour à l’accueil", "Voir les tâches"], "Mes tâches"],
    [["Retour à l’accueil", "Tout", "Tout voir : mes tâches"], "Mes tâches · Devis Valider les maquettes Hier"],
    [["Retour à l’accueil", "Tout voir : messages non lus"], "Messages non lus · Équipe produit 3"],
    [["Suivi des ventes"], "Suivi des ventes · 1 message non lu 08:54"],
    [["Actualiser la démo", "Équipe produit"], "Équipe produit · 5 messages non lus 09:45"],
    [["Réinitialiser", "Équipe produit"], "Équipe produit · 3 messages non lus 09:45"],
  ])
})
