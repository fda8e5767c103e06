/*
 * Takes the workspace panel through its work in one signed-in browser: assistant, support
 * requests, captures, backups, links, tools, appearance, groups and the new-tab page. `setUp`
 * starts the services, puts two small programs first in the path and opens the pages that the
 * tests start from. Most steps go through `use`, which names controls by their labels, while
 * `user` and `mouse` send real input where focus or dragging matters. Results are read from the
 * interface, the browser's state, the files written or the requests received. The tests share tabs
 * and settings, so what one leaves behind is there for the next.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { delimiter, join } from "node:path"
import { type TabId, themeModeOf } from "@ferrune/protocol"
import sharp from "sharp"
import { expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { SITES } from "./maker-pages.ts"
import { MakerServices } from "./maker-services.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { taking } from "./steps.ts"
import { userOf } from "./user.ts"

const folder = freshFolder()
const [bakery] = SITES
const downloads = join(folder.path, "Downloads")
const programs = join(folder.path, ".local", "bin")
let browser: DrivenBrowser
let services: MakerServices
/**
 * `zenity` prints this path whenever it is run, so a second save is offered the same file again.
 */
const copy = join(folder.path, "copie.json")
const user = userOf(() => browser)
const questions = questionsOf(() => browser)

/** Puts a program into the user's own folder for programs. */
const addProgram = (name: string, script: string) =>
  writeFileSync(join(programs, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })

/**
 * Waits for the active tab to have the title, so a tab with the same title in the background isn't
 * taken for the new one.
 */
const open = async (url: string, title: string) => {
  await browser.send({ _tag: "OpenTab", input: url })
  await browser.until(title, ({ tabs, activeTabId }) =>
    tabs.some((tab) => tab.id === activeTabId && tab.title === title && !tab.loading),
  )
}

const use = (...steps: ReadonlyArray<string>) => browser.run(taking(...steps))

/** Where the picture of the page lies, once it can be drawn on. */
const captured = () =>
  vi.waitFor(async () => {
    // Counts the pixels as 0 while an animation runs, since the canvas may still be moving and the
    // coordinates would be out of date for the mouse.
    const box = (await browser.run(`(() => {
        const { x, y, width, height } = document.querySelector("canvas").getBoundingClientRect()
        const isStill = document.getAnimations().length === 0
        return { x, y, width, height, pixels: isStill ? document.querySelector("canvas").width : 0 }
      })()`)) as Record<"x" | "y" | "width" | "height" | "pixels", number>
    // An untouched canvas is 300 wide by default, so a larger width means that the picture has
    // been put in.
    expect(box.pixels).toBeGreaterThan(300)
    return box
  }, PATIENCE)

/**
 * The left button is reported as held for each event, so that a move between press and release
 * counts as a drag.
 */
const mouse = (type: string, x: number, y: number) =>
  browser.ask({
    _tag: "Input",
    method: "Input.dispatchMouseEvent",
    parameters: { type, x, y, button: "left", buttons: 1, clickCount: 1 },
  })

const setUp = async () => {
  // The services come first because the settings contain their addresses, and the settings come
  // before the browser, which is started with them.
  services = await MakerServices.start()
  vi.stubEnv("FERRUNE_SERVICES", services.setting)
  vi.stubEnv("HOME", folder.path)
  // The folder stands in front of the system's path, so the programs written below are found
  // before installed ones of the same name.
  vi.stubEnv("PATH", `${programs}${delimiter}${process.env.PATH}`)
  mkdirSync(programs, { recursive: true })
  // The desktop's chooser, where the user takes this name.
  addProgram("zenity", `echo "${copy}"`)
  // Copies its second argument to `shared.png` and prints a link. The copy shows later whether the
  // program was run, and with which picture.
  addProgram(
    "ferrune-shot",
    `cp "$2" "${folder.path}/shared.png"; echo "https://${new URL(services.support).host}/f-1"`,
  )
  browser = await DrivenBrowser.start(folder.path)
  await open(`${services.support}sso?next=/`, "Support")
  await open(`${services.manage}/manage/login?ok`, "Manage")
  await open(`${services.manage}/manage/s/${bakery?.key}/crm`, `${bakery?.name} · crm`)
}

const tearDown = async () => {
  await browser.quit()
  services.stop()
  folder.remove()
}
share(setUp, tearDown)

test("a command leads to the assistant, which answers until the user is signed out", async () => {
  await browser.untilShown(bakery?.host ?? "")
  await user.press("Ctrl+K")
  await browser.untilShown("Épinglés")
  await user.press("Escape")
  await user.press("Ctrl+K")
  await browser.untilShown("Épinglés")
  await user.type("copilot")
  await browser.untilShown("Rechercher · copilot")
  await user.press("Enter")
  await browser.untilShown("Envoyer à Manage")
  await user.type("Bonjour")
  await use("Envoyer à Manage")
  // `Bonjour` has 7 letters, so the count shows that the whole question arrived.
  await browser.untilShown("Vous avez écrit 7 caractères.")

  services.mood = "signed-out"
  await use("Notifications")
  await browser.untilShown("Connectez-vous à Manage.")
  // Set back before the assistant is opened again, and for the tests that follow on the same
  // services.
  services.mood = "usual"
  await use("Commandes")
  await use("Assistant Ferrune")
  await browser.untilShown("Envoyer à Manage")
  // Being signed out has to take the old conversation along, even after signing in again.
  expect(await browser.run("document.body.innerText")).not.toContain("Vous avez écrit")
})

test("what is typed for the assistant and for support outlasts a page that changes its address, until it is sent", async () => {
  await open(`${services.support}docs/`, "Le pain de seigle")
  const page = (await browser.state()).activeTabId ?? ""
  const field = (label: string) => `document.querySelector('[aria-label="${label}"]')`
  // `expected` is declared a line further down, which works because the function is called only
  // after that. A missing field gives null, so it can't pass for an empty one.
  const written = (label: string) => eventually(() => browser.run(`${field(label)}?.value ?? null`), expected[label])
  const expected: Record<string, string | null> = {}
  const write = async (label: string, text: string) => {
    // Selecting what is there makes the typing replace it instead of adding to it.
    await browser.run(`${field(label)}.focus(), ${field(label)}.select()`)
    await user.type(text)
    expected[label] = text
    await written(label)
  }
  const leave = async (label: string) => {
    // Changes the address without loading a document, and the random query makes it a new address
    // on each call.
    await browser.runInPage(page, `history.pushState(null, "", "?" + Math.random())`)
    // Waits until the field is gone, so that finding the text later means it was kept outside the
    // field.
    await eventually(() => browser.run(`${field(label)} === null`), true)
  }
  const ask = async () => {
    await use("Commandes")
    await use("Assistant Ferrune")
    await browser.untilShown("Envoyer à Manage")
  }
  const request = async () => {
    await use("Commandes")
    await use("Atelier")
    await use("Créer une demande")
    await browser.untilShown("Vérifier la demande")
  }
  const [question, subject, description] = [
    "Votre question",
    "Objet de la demande",
    "Description de la demande",
  ] as const

  await ask()
  await write(question, "Quel levain ?")
  await leave(question)
  await request()
  await write(subject, "Four")
  await write(description, "Le four est froid")
  await leave(description)
  await ask()
  // The question has outlasted a change of address and the whole support form in between.
  await written(question)
  await use("Envoyer à Manage")
  // `Quel levain ?` has 13 characters with its two spaces, so the restored text was sent in full.
  await browser.untilShown("Vous avez écrit 13 caractères.")
  await leave(question)
  await ask()
  // Sending ends the draft, so from here on the field should come back empty.
  expected[question] = ""
  await written(question)

  await request()
  await written(subject)
  await written(description)
  await use("Vérifier la demande")
  await use("Envoyer à Support")
  await browser.untilShown("Demande créée.")
  await leave(description)
  await request()
  // After sending, the description is no longer the one typed above but holds a prepared text
  // about the page.
  expect(await browser.run(`${field(description)}.value`)).toContain("Page concernée")
  await use("Fermer")
})

test("what a mask covers is gone from the picture that is saved, shared or shown to the assistant", async () => {
  await open(`${services.support}docs/`, "Le pain de seigle")
  await use("Commandes")
  await use("Atelier")
  await use("Capturer et annoter")
  await use("Masquer")
  const canvas = await captured()
  // The drag runs from the middle to near the top left corner, so the mask is drawn backwards,
  // with its end above and left of its start.
  await mouse("mousePressed", canvas.x + canvas.width / 2, canvas.y + canvas.height / 2)
  await mouse("mouseMoved", canvas.x + 40, canvas.y + 40)
  await mouse("mouseReleased", canvas.x + 10, canvas.y + 10)
  await use("Enregistrer le PNG")
  await browser.untilShown("PNG enregistré dans Téléchargements.")

  // Takes the first file in the folder, which relies on this being the first test that saves a
  // download.
  const [file = ""] = readdirSync(downloads)
  const picture = sharp(join(downloads, file))
  const { width, height } = await picture.metadata()
  // Stays inside the mask to avoid its edges. For a picture 1000 wide at the canvas's own scale,
  // the mask reaches from 10 to 500 and the part looked at from 30 to 490.
  const masked = { left: 30, top: 30, width: Math.floor(width / 2) - 40, height: Math.floor(height / 2) - 40 }
  // Sharp takes statistics from its input and not from pending operations, so the cut-out is first
  // written to a buffer and opened anew.
  const { channels } = await sharp(await picture.extract(masked).removeAlpha().png().toBuffer()).stats()
  // Equal minimum and maximum in each channel mean one flat colour, here 16, 25, 39, with nothing
  // of the page showing through.
  expect(channels.map(({ min, max }) => [min, max])).toEqual([0x10, 0x19, 0x27].map((value) => [value, value]))

  await use("Partager avec Ferrune")
  await questions.answer("Annuler")
  await browser.untilShown("Publication annulée.")
  // Cancelling must come before the program is run, which would have left this file.
  expect(readdirSync(folder.path)).not.toContain("shared.png")
  await use("Partager avec Ferrune")
  expect(await questions.answer("Publier la capture")).toContain("Toute personne disposant du lien")
  await browser.untilShown("Lien public créé.")
  await use("Analyser avec Manage")
  await use("Envoyer à Manage")
  await browser.untilShown("et joint une capture.")
  const asked = services.received.findLast(({ path }) => path.endsWith("/velde-chat"))?.body
  const { images } = asked as { readonly images: ReadonlyArray<{ readonly dataUrl: string }> }
  // Compares decoded pixels, since two files can hold the same picture in different bytes.
  const pixelsOf = (from: string | Buffer) => sharp(from).removeAlpha().raw().toBuffer()
  const saved = await pixelsOf(join(downloads, file))
  // The assistant gets its picture as a data URL, of which the part after the comma is the base64
  // data.
  for (const left of [join(folder.path, "shared.png"), Buffer.from(images[0]?.dataUrl.split(",")[1] ?? "", "base64")])
    expect((await pixelsOf(left)).equals(saved)).toBe(true)
})

test("what is drawn on a capture outlasts its page's address and other tabs, until it is closed or its tab is", async () => {
  await open(`${services.support}docs/`, "Le pain de seigle")
  const page = (await browser.state()).activeTabId ?? ""
  // Gives the picture and the text being added as a pair. A missing canvas or field arrives as
  // null, so a closed capture reads as two nulls.
  const drawing = () =>
    browser.run(`[
      document.querySelector("canvas")?.toDataURL(),
      document.querySelector('[aria-label="Texte à ajouter"]')?.value,
    ]`)
  const capture = async () => {
    await use("Commandes")
    await use("Atelier")
    await use("Capturer et annoter")
    return await captured()
  }
  const { x, y } = await capture()
  const blank = await drawing()
  await use("Masquer")
  await mouse("mousePressed", x + 40, y + 40)
  // The address changes between press and release, so a drag under way has to survive it too. The
  // new title gives the next line something to wait for.
  await browser.runInPage(page, `history.pushState(null, "", "?ailleurs"), document.title = "Ailleurs"`)
  await browser.untilShown("Ailleurs")
  await mouse("mouseMoved", x + 90, y + 90)
  await mouse("mouseReleased", x + 90, y + 90)
  await use("Texte")
  await user.type("Four")
  await eventually(async () => ((await drawing()) as ReadonlyArray<string>)[1], "Four")
  const drawn = await drawing()
  // Without this, a drawing that never took place would pass the comparisons below.
  expect(drawn).not.toEqual(blank)

  await user.press("Ctrl+Tab")
  await browser.until("another tab", ({ activeTabId }) => activeTabId !== page)
  await eventually(drawing, [null, null])
  await user.press("Ctrl+Shift+Tab")
  // Compares the whole data URL, so the mask has to return pixel for pixel along with the text.
  await eventually(drawing, drawn)
  await user.press("Escape")
  await eventually(drawing, [null, null])
  await capture()
  // The capture closed with Escape leaves nothing to the new one: the first button in its header
  // has nothing to act on yet.
  expect(await browser.run(`document.querySelector("dialog.studio header > button").disabled`)).toBe(true)

  await use("Texte")
  await user.type("Four")
  await eventually(async () => ((await drawing()) as ReadonlyArray<string>)[1], "Four")
  await user.press("Ctrl+W")
  await browser.until("the tab is gone", ({ tabs }) => tabs.every(({ id }) => id !== page))
  await eventually(drawing, [null, null])
  await capture()
  // A new capture on another tab has a picture, but no text field left from the closed tab.
  expect(await drawing()).toEqual([expect.any(String), null])
  await user.press("Escape")
})

test("what the panel remembers of a client is saved to a file, forgotten, and read back", async () => {
  // A missing entry reads as null, which the test takes to mean that the pages are forgotten.
  const remembered = () =>
    browser.run(`JSON.parse(localStorage["ferrune.sites.default.${bakery?.key}.session"] ?? "null")`)
  await open(`${services.manage}/manage/s/${bakery?.key}/chat`, `${bakery?.name} · chat`)
  await use("Commandes")
  await use("Client")
  await use("Sauvegarde de l’espace")
  await use("Enregistrer une copie")
  await browser.untilShown("Copie enregistrée.")
  const pages = await remembered()
  // `pages` was read just before, so the file is compared with what the panel held and not with a
  // fixed list.
  expect(JSON.parse(readFileSync(copy, "utf8"))).toMatchObject({ scope: bakery?.key, paths: pages })
  await use("Enregistrer une copie")
  // The chooser gave the same path again, and the copy that exists must not be overwritten.
  await browser.untilShown("Choisissez un nouveau fichier.")

  await use("Oublier les pages mémorisées")
  await use("Confirmer et suspendre")
  await vi.waitFor(async () => expect(await remembered()).toBeNull())
  // Names the file in advance, as the next step is the one that asks for it.
  await browser.ask({ _tag: "ChooseFile", path: copy })
  await use("Lire une copie")
  await use("Confirmer la restauration")
  await vi.waitFor(async () => expect(await remembered()).toEqual(pages))
  await use("Mémoriser les pages")
})

/** Takes the steps, and gives the address of the tab that they open, which closes again. */
const opened = async (...steps: ReadonlyArray<string>) => {
  // The ids are noted before the steps, so the new tab is recognised even if its address is
  // already open elsewhere.
  const before = new Set((await browser.state()).tabs.map(({ id }) => id))
  await use(...steps)
  const isNew = ({ id }: { readonly id: TabId }) => !before.has(id)
  const { tabs } = await browser.until(steps.join(", "), (state) => state.tabs.some(isNew))
  const [tab] = tabs.filter(isNew)
  if (tab === undefined) return
  // The commands close whenever the window shows another tab, so the next steps come after that.
  const isListed = () => browser.run(`document.querySelector('[data-tab="${tab.id}"]') !== null`)
  await eventually(isListed, true)
  await browser.send({ _tag: "RemoveTab", id: tab.id })
  // Waits for the tab to leave the sidebar as well, so the next call starts with the window
  // settled.
  await eventually(isListed, false)
  return tab.url
}

test("whatever the panel finds or lists opens at its address", async () => {
  const [_, workshop] = SITES
  const workspace = `${services.manage}/manage/s/${bakery?.key}`
  await open(`${workspace}/crm`, `${bakery?.name} · crm`)
  // On a busy machine an answer may come too late to count.
  await vi.waitFor(async () => {
    // The steps are part of the repeated block, so each attempt opens the client's view anew and
    // asks again.
    await use("Commandes", "Client")
    await eventually(async () => String(await browser.run("document.body.innerText")).includes("Chargement…"), false)
    expect(await browser.run("document.body.innerText")).toContain("Factures envoyées")
  }, PATIENCE)

  // The entries build on one another and keep their order: the site links need the domains saved
  // before them, and the search for `docs` uses the field that the search for `quai` opened.
  const links: ReadonlyArray<readonly [steps: ReadonlyArray<string>, address: string]> = [
    [["Factures envoyées"], `${workspace}/accounting/invoicing/invoices?status=SENT`],
    [["Hébergement"], `${workspace}/infrastructure`],
    [
      [
        "Associer les domaines",
        "Production = quai.example",
        "Préproduction = test.quai.example",
        "Enregistrer les sites",
        "Site en production",
      ],
      "https://quai.example/",
    ],
    [["WordPress"], "https://quai.example/wp-admin/"],
    [["Notifications", "Facture F-1041 en retard"], `${workspace}/accounting/invoicing/invoices`],
    [["Tout afficher"], `${workspace}/notifications`],
    [
      ["Commandes", "Recherche Ferrune", "Client, document… = quai", "Envoyer", "Hôtel du Quai"],
      `${workspace}/crm/contacts/clients/15`,
    ],
    [["Client, document… = docs", "Docs"], `${services.support}docs/`],
    [["Commandes", "Applications", "Messages", "Commandes", "Messages"], `${workspace}/chat`],
    [["Commandes", "Assistant Ferrune", "Ouvrir la conversation"], `${workspace}/ai-chat`],
    [
      ["Commandes", "Atelier", "Zint · aperçu en direct", "Port local de Zint = 4321", "Ouvrir le serveur local"],
      "http://127.0.0.1:4321/",
    ],
  ]
  // One after the other, since the steps share a single panel and `opened` tells the new tab by
  // comparing before and after.
  for (const [steps, address] of links) expect(await opened(...steps)).toBe(address)
  expect(await opened(bakery?.host ?? "", workshop?.host ?? "")).toContain(workshop?.key)
})

test("what a tool reads of the page becomes a question that waits for the user", async () => {
  await open(`${services.support}docs/`, "Le pain de seigle")
  const question = () => browser.run(`document.querySelector('[aria-label="Votre question"]')?.value`)
  // The `s` flag lets a dot match line breaks, so a pattern can span from the instruction to the
  // quoted text. `Le pain de seigle` has the 17 characters that the audit reports.
  const prepared: ReadonlyArray<readonly [steps: ReadonlyArray<string>, question: RegExp]> = [
    [["Audit de la page", "Expliquer le rapport"], /^Explique les problèmes .*Titre · 17 caractères/s],
    [["Rapport client", "Rapport à relire = Four froid", "Proposer des corrections"], /^Rédige .*\n\nFour froid$/s],
    [
      ["Comparer deux pages", `Deuxième page = ${new URL(services.support).host} · Support`, "Lire les deux extraits"],
      /^Compare .*Page B · localhost\nSupport/s,
    ],
    [["Console de la page", "Expliquer les erreurs"], /^Explique les erreurs /],
    [
      ["Traduire un extrait", "Langue cible = breton", "Relire avant traduction"],
      /^Traduis en breton .*\n\nLaissez lever/s,
    ],
    [
      [
        "Zint · aperçu en direct",
        "Journal de compilation",
        "Journal de compilation = error: four",
        "Préparer une analyse",
      ],
      /^Analyse .*\n\nerror: four$/s,
    ],
  ]
  for (const [steps, expected] of prepared) {
    await use("Commandes", "Atelier", ...steps)
    // Looks only at the question field: the tool has filled it in, and nothing has been sent yet.
    await eventually(question, expect.stringMatching(expected))
  }

  // Reading, removing and reading again shows that a removed extract can be fetched once more.
  await use("Modèle de question = Résumer", "Lire un extrait local", "Retirer l’extrait", "Lire un extrait local")
  await eventually(
    () => browser.run(`document.querySelector('[aria-label="Extrait à transmettre"]')?.value`),
    expect.stringMatching(/^Laissez lever/),
  )
  await use("Envoyer à Manage")
  await browser.untilShown("Réponse reçue.")
  // Earlier tests have sent questions to the same services, so the last one is the one meant.
  const sent = services.received.findLast(({ path }) => path.endsWith("/velde-chat"))?.body
  // The extract has to follow the instruction in the message itself, not just be shown in the
  // panel.
  expect(sent).toMatchObject({ message: expect.stringMatching(/^Résume .*\nLaissez lever/s) })
  await use("Historique Manage")
  await browser.untilShown("Assistant · Vous avez écrit")
})

test("the page is read alone, narrowed and watched", async () => {
  await open(`${services.support}docs/`, "Le pain de seigle")
  const page = (await browser.state()).activeTabId ?? ""
  await use("Commandes", "Atelier", "Mode lecture")
  await eventually(
    () => browser.run(`document.querySelector("dialog article")?.innerText`),
    expect.stringMatching("Laissez lever une nuit."),
  )
  await user.press("Escape")
  await eventually(() => browser.run(`document.querySelector("dialog")`), null)
  await use("Mobile")
  await eventually(() => browser.runInPage(page, "innerWidth"), 390)
  await use("Bureau")
  // The full width depends on the window, so it is enough that the page is wider than the 390 of
  // the narrow view.
  await eventually(() => browser.runInPage(page, "innerWidth > 390"), true)
  await use("Surveiller le texte", "Démarrer la veille")
  await browser.untilShown("Veille locale · localhost")
  // Changes the text behind the panel's back, so that the check that follows has a difference to
  // find.
  await browser.runInPage(page, `document.querySelector("p").textContent = "Laissez lever deux nuits."`)
  await use("Vérifier")
  await browser.untilShown("Texte modifié")
  await use("Arrêter")
  await eventually(() => browser.run(`document.querySelector(".watch")`), null)
})

test("the panel calculates, and wears what the user chooses", async () => {
  // Amounts can contain no-break spaces and line breaks. Turning each run of white space into one
  // plain space makes them comparable.
  const outcome = () => browser.run(`document.querySelector("output").innerText.replace(/\\s+/g, " ")`)
  // Fields keep their values between entries. 12.50 plus 20 % is 15.00, while the same 12.50 taken
  // as the total at 10 % is 12.50 / 1.1 = 11.36 before tax. A gain of 20 is 20 % of the sale at
  // 100 and 25 % of the cost at 80. Revenue of 1600 less 400 and 1000 leaves 200; 1200 a year
  // repays 1000 in 10 months, and spread over 24 months in 20.
  const calculations: ReadonlyArray<readonly [steps: ReadonlyArray<string>, outcome: string]> = [
    [["Commandes", "TVA, marge et ROI", "Montant HT = 12,5"], "HT 12,50 € TVA 2,50 € TTC 15,00 €"],
    [["Taux (%) = 10", "TTC"], "HT 11,36 € TVA 1,14 € TTC 12,50 €"],
    [["Marge", "Coût HT = 80", "Vente HT = 100"], "Marge 20,00 € Sur vente 20 % Sur coût 25 %"],
    [["ROI", "Investi = 1000", "Revenus = 1600", "Charges = 400"], "ROI 20 % Gain net 200,00 € Retour 10 mois"],
    [["Durée (mois) = 24"], "ROI 20 % Gain net 200,00 € Retour 20 mois"],
  ]
  for (const [steps, expected] of calculations) {
    await use(...steps)
    await eventually(outcome, expected)
  }

  await use("Commandes", "Outils du navigateur", "Densité = Compacte", "Couleur de l’espace = Violet", "Docs")
  // Reads density, accent colour and classes from the root element, so one comparison covers the
  // three choices.
  const look = `(({ dataset, style, className }) => [dataset.qxDensity, style.getPropertyValue("--qx-accent"), className])(document.documentElement)`
  await eventually(() => browser.run(look), ["compact", "#9252de", "qx-hide-docs"])
  await use("Thème = Sombre")
  await browser.until("the dark theme", ({ themes, themeId }) =>
    themes.some((theme) => theme.id === themeId && themeModeOf(theme) === "Dark"),
  )
  await browser.send({ _tag: "ShowFerruneHome" })
  // Puts the theme back to the system's after the dark one.
  await use("Thème = Système", "Mémoire des onglets")
  await browser.untilShown("en veille")
  await use(`${bakery?.name} · crm`)
  // The home page has no active tab, so an id here means that the entry in the memory list led to
  // one.
  await browser.until("the tab is shown", ({ activeTabId }) => activeTabId !== null)

  for (const [button, place] of [
    ["Réglages avancés", "Appearance"],
    ["1Password et Bitwarden", "Extensions"],
    ["Import Chromium", "ChromiumImport"],
  ] as const) {
    await use(button)
    // The place may stand under different keys depending on the overlay, so the values are
    // searched. With no overlay the list is empty and the wait goes on.
    await browser.until(place, ({ overlay }) => Object.values(overlay ?? {}).includes(place))
    await browser.send({ _tag: "CloseOverlay" })
  }
})

test("the client's pages are found, grouped and laid side by side, and come back once they are closed", async () => {
  const page = (path: string) => `${services.manage}/manage/s/${bakery?.key}/${path}`
  const nameOf = (path: string) => page(path).replace("http://", "")
  // Leaves just the three pages opened below, on which the group and the layout depend.
  await browser.closeTabs()
  await open(page("crm"), `${bakery?.name} · crm`)
  await open(page("chat"), `${bakery?.name} · chat`)
  await open(page("crm/tasks"), "Tâches")
  const { tabs, activeTabId } = await browser.state()
  const [crm, chat] = ["crm", "chat"].map((path) => tabs.find(({ url }) => url === page(path))?.id)

  await use("Commandes", "Client", `${bakery?.name} · crm`)
  await browser.until("the page is shown", (state) => state.activeTabId === crm)
  // This id was read before the switch, so it is the tasks page that closes and not the one now
  // shown.
  await browser.send({ _tag: "RemoveTab", id: activeTabId! })
  // `opened` closes the tab again, so two pages are left to be grouped.
  expect(await opened("Pages récentes", nameOf("crm/tasks"))).toBe(page("crm/tasks"))

  await use("Groupes et disposition", "Grouper les onglets libres")
  const { groups } = await browser.until("the group is there", (state) => state.groups.length === 1)
  // The order within the group doesn't matter here, only that both pages are in it.
  expect(groups[0]?.tabs).toEqual(expect.arrayContaining([crm, chat]))
  await use(nameOf("chat"), nameOf("crm"), "Enregistrer la disposition", "Ouvrir en vue partagée")
  const { splits, tabs: all } = await browser.until("the layout is open", (state) => state.splits.length === 1)
  // The layout keeps the order in which the pages were chosen, chat before crm, although crm was
  // opened first.
  expect(splits[0]?.tabs.map((id) => all.find((tab) => tab.id === id)?.url)).toEqual([page("chat"), page("crm")])
})

test("the new-tab page greets, and leads to the panel in the sidebar", async () => {
  // Counts calendar requests so far, so a rise shows that the page asked again instead of showing
  // older data.
  const requests = () => services.received.filter(({ path }) => path.includes("/crm/calendar")).length
  await browser.send({ _tag: "ShowFerruneHome" })
  // On a busy machine an answer may come too late to count.
  await vi.waitFor(async () => {
    const before = requests()
    await use("Actualiser")
    // The button is disabled while the refresh runs, so the text is read after it has ended.
    await eventually(() => browser.run(`document.querySelector(".hello ~ [aria-label=Actualiser]").disabled`), false)
    const shown = await browser.run(`document.querySelector(".new-tab-page").innerText`)
    expect(shown).toMatch(/Bonjour Claire.*Factures en retard · 1/s)
    expect(requests()).toBeGreaterThan(before)
  }, PATIENCE)
  await use("Personnaliser Vizer", "Suivi client")
  await vi.waitFor(
    async () => expect(await browser.run("document.body.innerText")).not.toContain("Factures en retard · 1"),
    PATIENCE,
  )
  await use("Catalogue Quarn")
  await browser.untilShown("Quarn Native · hors ligne")
  await use("Outils", "Ajouter aux favoris", "Outils · hors ligne")
  // The application opens in a window of its own, and the single title also shows that there is
  // just one other window.
  await eventually(() => browser.ask({ _tag: "RunInOtherWindows", code: "document.title" }), ["Ferrune · Outils"])
  await use("Zint · aperçus", "Mode Zint = Quarn Go")
  await use("Mes espaces")
  await browser.untilShown("Le cadenas crée un profil séparé avec sa propre connexion.")
  expect(await opened("Tâches du jour")).toBe(`${services.manage}/manage/s/${bakery?.key}/crm/tasks`)
  await use("Nouveau profil isolé pour atelier-lumen.example")
  // The profile takes its name from the site it was made for, which is how it is found in the
  // state.
  await browser.until("the profile", ({ profiles }) => profiles.some(({ name }) => name === "atelier-lumen.example"))
})
