import { mkdirSync, readdirSync } from "node:fs"
import { join } from "node:path"
import sharp from "sharp"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { SITES } from "./maker-pages.ts"
import { MakerServices } from "./maker-services.ts"
import { PATIENCE } from "./patience.ts"
import { userOf } from "./user.ts"

const folder = freshFolder()
const [bakery] = SITES
const downloads = join(folder.path, "Downloads")
let browser: DrivenBrowser
let services: MakerServices
const user = userOf(() => browser)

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

beforeAll(async () => {
  services = await MakerServices.start()
  vi.stubEnv("FERRUNE_SERVICES", services.setting)
  vi.stubEnv("HOME", folder.path)
  mkdirSync(downloads)
  browser = await DrivenBrowser.start(folder.path)
  await open(`${services.support}sso?next=/`, "Support")
  await open(`${services.manage}/manage/login?ok`, "Manage")
  await open(`${services.manage}/manage/s/${bakery?.key}/crm`, `${bakery?.name} · crm`)
})

afterAll(async () => {
  await browser.quit()
  services.stop()
  folder.remove()
})

test("a command leads to the assistant, which answers until nobody is signed in any more", async () => {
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

test("what a mask covers is gone from the saved picture", async () => {
  await open(`${services.support}docs/`, "Le pain de seigle")
  await click("Commandes")
  await click("Atelier")
  await click("Capturer et annoter")
  await click("Masquer")
  const canvas = await vi.waitFor(async () => {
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
  await click("Fermer")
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
