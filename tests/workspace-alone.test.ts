/*
 * Checks the workspace of a browser that starts with the setting for its services left empty: what
 * it offers, what it says about a failed connection, and where the keyboard goes. Keys are sent
 * through `user`, while buttons are clicked by script inside the interface's own document. Reads
 * are repeated until they match, as the interface follows a key or click with some delay. The
 * first test relies on coming first, since no page has been opened by then.
 */
import { expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { eventually } from "./patience.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

const folder = freshFolder()
let browser: DrivenBrowser
let site: Awaited<ReturnType<typeof startSite>>
const user = userOf(() => browser)

const setUp = async () => {
  // As most people start it: no address of a service is set.
  vi.stubEnv("FERRUNE_SERVICES", "")
  site = await startSite()
  browser = await DrivenBrowser.start(folder.path)
  await browser.untilShown("Commandes")
}
const tearDown = async () => {
  await browser.quit()
  site.close()
  folder.remove()
}
share(setUp, tearDown)

/**
 * Finds the button by its ARIA label or the first line of its text, so a second line such as a
 * hint doesn't matter. The search is repeated until there is one to click, and the click ends it.
 */
const click = (selector: string, label: string) =>
  eventually(
    () =>
      browser.run(`(() => {
        const isMeant = (one) => [one.ariaLabel, one.innerText.trim().split("\\n")[0]].includes(${JSON.stringify(label)})
        const button = [...document.querySelectorAll(${JSON.stringify(selector)})].find(isMeant)
        button?.click()
        return button !== undefined
      })()`),
    true,
  )

/**
 * Gives a field's value, or the text of what has no value, such as a button.
 */
const focused = () => browser.run(`document.activeElement.value || document.activeElement.innerText`)

const hideSidebar = async () => {
  // The action toggles, so sending it with the sidebar already hidden would bring it back.
  if ((await browser.state()).sidebarVisible) await browser.send({ _tag: "RunAction", id: "ToggleSidebar" })
  // The state changes before the document has to; `inert` shows that the sidebar itself can no
  // longer take the keyboard.
  await eventually(() => browser.run(`document.querySelector(".sidebar").inert`), true)
}

const openPage = async () => {
  await browser.send({ _tag: "OpenTab", input: site.url("form") })
  // It counts its letters once it has the keyboard.
  await browser.until("the page", ({ tabs }) => tabs[0]?.title === "Page form 0")
}

test("the command field comes by its key before any document has had the keyboard", async () => {
  await user.press("Ctrl+K")
  await browser.untilShown("Assistant Ferrune")
  // Sent without clicking into the field, so the letters arrive there only if the key brought the
  // focus too.
  await user.type("tva")
  await eventually(focused, "tva")
  await user.press("Escape")
  await eventually(() => browser.run(`document.querySelector(".workspace-panel")`), null)
})

test("without services the workspace lacks what would lead nowhere, and says at once what can't be reached", async () => {
  const cards = `Array.from(document.querySelectorAll(".day > section"), (card) => card.innerText.split("\\n").filter(Boolean))`
  await eventually(
    () => browser.run(cards),
    [
      ["Suivi client", "Sélectionner un espace"],
      ["Espaces récents", "Mes espaces"],
      ["Développement", "Zint · aperçus", "Catalogue Quarn"],
    ],
  )
  expect(await browser.run(`document.querySelector(".apps, .shortcuts")`)).toBeNull()
  await click(".sidebar button", "Notifications")
  await browser.untilShown("Connexion impossible.")
  await click(".sidebar button", "Fermer")
})

test("what is opened from beyond the sidebar brings that, and has the keyboard", async () => {
  await hideSidebar()
  await click(".new-tab-page button", "Mes espaces")
  await browser.untilShown("Le cadenas crée un profil séparé")
  await user.type("quai")
  await eventually(focused, "quai")

  await openPage()
  await hideSidebar()
  await user.press("Ctrl+K")
  await browser.untilShown("Assistant Ferrune")
  await eventually(focused, "")
  await user.type("tva")
  await eventually(focused, "tva")
  // The focus stays in the field while the arrows move through the list, so the chosen entry is
  // found by the id that the field names.
  const told = `document.getElementById(document.activeElement.getAttribute("aria-activedescendant")).innerText`
  expect(await browser.run(told)).toBe("TVA, marge et ROI")
  await user.press("ArrowDown")
  await eventually(() => browser.run(told), "Rechercher · tva")
  await user.press("Tab")
  await user.press("Tab")
  // Two steps of Tab lead out of the field to an entry, whose text `focused` then gives.
  await eventually(focused, "TVA, marge et ROI")
  await user.press("Escape")
  await eventually(() => browser.run(`document.querySelector(".workspace-panel")`), null)
})

test("the first look at the tabs' memory tells what each holds", async () => {
  // `openPage` looks at the first tab, so those of the earlier tests have to go.
  await browser.closeTabs()
  await openPage()
  await click(".sidebar button", "Commandes")
  await click(".sidebar button", "Outils du navigateur")
  await click(".sidebar summary", "Mémoire des onglets")
  await eventually(
    () => browser.run(`document.querySelector(".workspace-panel .count")?.innerText`),
    expect.stringMatching(/^\d+ Mo$/),
  )
})
