import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { delimiter, join } from "node:path"
import sharp from "sharp"
import { expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { SITES } from "./maker-pages.ts"
import { MakerServices } from "./maker-services.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

const folder = freshFolder()
const [bakery] = SITES
const downloads = join(folder.path, "Downloads")
const programs = join(folder.path, ".local", "bin")
let browser: DrivenBrowser
let services: MakerServices
const copy = join(folder.path, "copie.json")
const user = userOf(() => browser)
const questions = questionsOf(() => browser)

/** Puts a program into the user's own folder for programs. */
const addProgram = (name: string, script: string) =>
  writeFileSync(join(programs, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })

const open = async (url: string, title: string) => {
  await browser.send({ _tag: "OpenTab", input: url })
  await browser.until(title, ({ tabs, activeTabId }) =>
    tabs.some((tab) => tab.id === activeTabId && tab.title === title && !tab.loading),
  )
}

/** Clicks what carries the label, as soon as it is there. */
const click = (label: string) =>
  vi.waitFor(async () => {
    const isThere = await browser.run(`(() => {
        const isMeant = (button) => !button.disabled && [button.ariaLabel, button.innerText.trim().split("\\n")[0]].includes(${JSON.stringify(label)})
        const button = [...document.querySelectorAll("button, summary")].find(isMeant)
        button?.click()
        return button !== undefined
      })()`)
    expect(isThere, label).toBe(true)
  }, PATIENCE)

/** Where the picture of the page lies, once it can be drawn on. */
const captured = () =>
  vi.waitFor(async () => {
    const box = (await browser.run(`(() => {
        const { x, y, width, height } = document.querySelector("canvas").getBoundingClientRect()
        const isStill = document.getAnimations().length === 0
        return { x, y, width, height, pixels: isStill ? document.querySelector("canvas").width : 0 }
      })()`)) as Record<"x" | "y" | "width" | "height" | "pixels", number>
    expect(box.pixels).toBeGreaterThan(300)
    return box
  }, PATIENCE)

const mouse = (type: string, x: number, y: number) =>
  browser.ask({
    _tag: "Input",
    method: "Input.dispatchMouseEvent",
    parameters: { type, x, y, button: "left", buttons: 1, clickCount: 1 },
  })

const setUp = async () => {
  services = await MakerServices.start()
  vi.stubEnv("FERRUNE_SERVICES", services.setting)
  vi.stubEnv("HOME", folder.path)
  vi.stubEnv("PATH", `${programs}${delimiter}${process.env.PATH}`)
  mkdirSync(programs, { recursive: true })
  // The desktop's chooser, where the user takes this name.
  addProgram("zenity", `echo "${copy}"`)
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
  await click("Envoyer à Manage")
  await browser.untilShown("Vous avez écrit 7 caractères.")

  services.mood = "signed-out"
  await click("Notifications")
  await browser.untilShown("Connectez-vous à Manage.")
  services.mood = "usual"
  await click("Commandes")
  await click("Assistant Ferrune")
  await browser.untilShown("Envoyer à Manage")
  expect(await browser.run("document.body.innerText")).not.toContain("Vous avez écrit")
})

test("what is typed for the assistant and for support outlasts a page that changes its address, until it is sent", async () => {
  await open(`${services.support}docs/`, "Le pain de seigle")
  const page = (await browser.state()).activeTabId ?? ""
  const field = (label: string) => `document.querySelector('[aria-label="${label}"]')`
  const written = (label: string) => eventually(() => browser.run(`${field(label)}?.value ?? null`), expected[label])
  const expected: Record<string, string | null> = {}
  const write = async (label: string, text: string) => {
    await browser.run(`${field(label)}.focus(), ${field(label)}.select()`)
    await user.type(text)
    expected[label] = text
    await written(label)
  }
  const leave = async (label: string) => {
    await browser.runInPage(page, `history.pushState(null, "", "?" + Math.random())`)
    await eventually(() => browser.run(`${field(label)} === null`), true)
  }
  const ask = async () => {
    await click("Commandes")
    await click("Assistant Ferrune")
    await browser.untilShown("Envoyer à Manage")
  }
  const request = async () => {
    await click("Commandes")
    await click("Atelier")
    await click("Créer une demande")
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
  await written(question)
  await click("Envoyer à Manage")
  await browser.untilShown("Vous avez écrit 13 caractères.")
  await leave(question)
  await ask()
  expected[question] = ""
  await written(question)

  await request()
  await written(subject)
  await written(description)
  await click("Vérifier la demande")
  await click("Envoyer à Support")
  await browser.untilShown("Demande créée.")
  await leave(description)
  await request()
  expect(await browser.run(`${field(description)}.value`)).toContain("Page concernée")
  await click("Fermer")
})

test("what a mask covers is gone from the picture that is saved, shared or shown to the assistant", async () => {
  await open(`${services.support}docs/`, "Le pain de seigle")
  await click("Commandes")
  await click("Atelier")
  await click("Capturer et annoter")
  await click("Masquer")
  const canvas = await captured()
  await mouse("mousePressed", canvas.x + canvas.width / 2, canvas.y + canvas.height / 2)
  await mouse("mouseMoved", canvas.x + 40, canvas.y + 40)
  await mouse("mouseReleased", canvas.x + 10, canvas.y + 10)
  await click("Enregistrer le PNG")
  await browser.untilShown("PNG enregistré dans Téléchargements.")

  const [file = ""] = readdirSync(downloads)
  const picture = sharp(join(downloads, file))
  const { width, height } = await picture.metadata()
  const masked = { left: 30, top: 30, width: Math.floor(width / 2) - 40, height: Math.floor(height / 2) - 40 }
  const { channels } = await sharp(await picture.extract(masked).removeAlpha().png().toBuffer()).stats()
  expect(channels.map(({ min, max }) => [min, max])).toEqual([0x10, 0x19, 0x27].map((value) => [value, value]))

  await click("Partager avec Ferrune")
  await questions.answer("Annuler")
  await browser.untilShown("Publication annulée.")
  expect(readdirSync(folder.path)).not.toContain("shared.png")
  await click("Partager avec Ferrune")
  expect(await questions.answer("Publier la capture")).toContain("Toute personne disposant du lien")
  await browser.untilShown("Lien public créé.")
  await click("Analyser avec Manage")
  await click("Envoyer à Manage")
  await browser.untilShown("et joint une capture.")
  const asked = services.received.findLast(({ path }) => path.endsWith("/velde-chat"))?.body
  const { images } = asked as { readonly images: ReadonlyArray<{ readonly dataUrl: string }> }
  const pixelsOf = (from: string | Buffer) => sharp(from).removeAlpha().raw().toBuffer()
  const saved = await pixelsOf(join(downloads, file))
  for (const left of [join(folder.path, "shared.png"), Buffer.from(images[0]?.dataUrl.split(",")[1] ?? "", "base64")])
    expect((await pixelsOf(left)).equals(saved)).toBe(true)
})

test("what is drawn on a capture outlasts its page's address and other tabs, until it is closed or its tab is", async () => {
  await open(`${services.support}docs/`, "Le pain de seigle")
  const page = (await browser.state()).activeTabId ?? ""
  const drawing = () =>
    browser.run(`[
      document.querySelector("canvas")?.toDataURL(),
      document.querySelector('[aria-label="Texte à ajouter"]')?.value,
    ]`)
  const capture = async () => {
    await click("Commandes")
    await click("Atelier")
    await click("Capturer et annoter")
    return await captured()
  }
  const { x, y } = await capture()
  const blank = await drawing()
  await click("Masquer")
  await mouse("mousePressed", x + 40, y + 40)
  await browser.runInPage(page, `history.pushState(null, "", "?ailleurs"), document.title = "Ailleurs"`)
  await browser.untilShown("Ailleurs")
  await mouse("mouseMoved", x + 90, y + 90)
  await mouse("mouseReleased", x + 90, y + 90)
  await click("Texte")
  await user.type("Four")
  await eventually(async () => ((await drawing()) as ReadonlyArray<string>)[1], "Four")
  const drawn = await drawing()
  expect(drawn).not.toEqual(blank)

  await user.press("Ctrl+Tab")
  await browser.until("another tab", ({ activeTabId }) => activeTabId !== page)
  await eventually(drawing, [null, null])
  await user.press("Ctrl+Shift+Tab")
  await eventually(drawing, drawn)
  await user.press("Escape")
  await eventually(drawing, [null, null])
  await capture()
  expect(await browser.run(`document.querySelector("dialog.studio header > button").disabled`)).toBe(true)

  await click("Texte")
  await user.type("Four")
  await eventually(async () => ((await drawing()) as ReadonlyArray<string>)[1], "Four")
  await user.press("Ctrl+W")
  await browser.until("the tab is gone", ({ tabs }) => tabs.every(({ id }) => id !== page))
  await eventually(drawing, [null, null])
  await capture()
  expect(await drawing()).toEqual([expect.any(String), null])
  await user.press("Escape")
})

test("what the panel remembers of a client is saved to a file, forgotten, and read back", async () => {
  const remembered = () =>
    browser.run(`JSON.parse(localStorage["ferrune.sites.default.${bakery?.key}.session"] ?? "null")`)
  await open(`${services.manage}/manage/s/${bakery?.key}/chat`, `${bakery?.name} · chat`)
  await click("Commandes")
  await click("Client")
  await click("Sauvegarde de l’espace")
  await click("Enregistrer une copie")
  await browser.untilShown("Copie enregistrée.")
  const pages = await remembered()
  expect(JSON.parse(readFileSync(copy, "utf8"))).toMatchObject({ scope: bakery?.key, paths: pages })
  await click("Enregistrer une copie")
  await browser.untilShown("Choisissez un nouveau fichier.")

  await click("Oublier les pages mémorisées")
  await click("Confirmer et suspendre")
  await vi.waitFor(async () => expect(await remembered()).toBeNull())
  await browser.ask({ _tag: "ChooseFile", path: copy })
  await click("Lire une copie")
  await click("Confirmer la restauration")
  await vi.waitFor(async () => expect(await remembered()).toEqual(pages))
})

test("the new-tab page greets, and leads to the panel in the sidebar", async () => {
  await browser.send({ _tag: "ShowFerruneHome" })
  await browser.untilShown("Bonjour Claire")
  await browser.untilShown("Factures en retard · 1")
  await click("Personnaliser Vizer")
  await click("Suivi client")
  await vi.waitFor(
    async () => expect(await browser.run("document.body.innerText")).not.toContain("Factures en retard · 1"),
    PATIENCE,
  )
  await click("Mes espaces")
  await browser.untilShown("Le cadenas crée un profil séparé avec sa propre connexion.")
})
