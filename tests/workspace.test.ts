import { join } from "node:path"
import type { AgencyReply, AgencyRequest, WorkspaceReply, WorkspaceRequest } from "@ferrune/protocol"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { SITES } from "./maker-pages.ts"
import { MakerServices } from "./maker-services.ts"

const folder = freshFolder()
const [bakery, workshop] = SITES.map(({ key }) => key) as [string, string]
let browser: DrivenBrowser
let services: MakerServices

/** Asks as the interface does, and gives the reply, or null when there is none in time. */
const ask = (channel: "workspace" | "agency", request: object, patience = 8000): Promise<unknown> =>
  browser.run(`new Promise((resolve) => {
    const request = ${JSON.stringify({ id: crypto.randomUUID(), profile: "default", ...request })}
    const stop = vesk.on${channel === "workspace" ? "Workspace" : "Agency"}((reply) => {
      if (reply.id === request.id) finish(reply)
    })
    const finish = (reply) => {
      stop()
      resolve(reply)
    }
    setTimeout(finish, ${patience}, null)
    vesk.${channel}(request)
  })`)

const askWorkspace = (request: Partial<WorkspaceRequest>, patience?: number) =>
  ask("workspace", { scope: bakery, text: "", ...request }, patience) as Promise<WorkspaceReply | null>

const open = async (url: string, title: string) => {
  await browser.send({ _tag: "OpenTab", input: url })
  const { activeTabId } = await browser.until(title, ({ tabs, activeTabId }) =>
    tabs.some((tab) => tab.id === activeTabId && tab.title === title && !tab.loading),
  )
  return activeTabId!
}

beforeAll(async () => {
  services = await MakerServices.start()
  vi.stubEnv("FERRUNE_SERVICES", services.setting)
  browser = await DrivenBrowser.start(join(folder.path, "data"))
})

afterAll(async () => {
  await browser.quit()
  services.stop()
  folder.remove()
})

test("the panel's requests are answered with the profile's own sign-in, for the workspace that it is in", async () => {
  expect(await askWorkspace({ op: "Feed", scope: "" })).toMatchObject({ status: "login" })
  await open(`${services.manage}/manage/login?ok`, "Manage")
  await open(`${services.manage}/manage/s/${bakery}/crm`, "Boulangerie du Port · crm")
  expect((await browser.state()).workspaceId).toBe(bakery)

  const feed = await askWorkspace({ op: "Feed" })
  expect(feed).toMatchObject({ status: "ok", unread: 2 })
  expect(feed?.rows.map(({ url }) => url.replace(services.manage, ""))).toEqual([
    `/manage/s/${bakery}/accounting/invoicing/invoices`,
    `/manage/s/${bakery}/chat`,
  ])
  expect((await askWorkspace({ op: "Search", text: "quai" }))?.rows).toHaveLength(1)
  expect(await askWorkspace({ op: "Ask", text: "Bonjour" })).toMatchObject({
    answer: "Vous avez écrit 7 caractères.",
  })
  expect(services.received.at(-1)).toMatchObject({ cookies: "session=1", scope: bakery, origin: services.manage })
  expect(await askWorkspace({ op: "Feed", scope: workshop }, 500)).toBeNull()
})

const askAssistant = (request: Partial<AgencyRequest>) =>
  ask("agency", { scope: bakery, tab: "", ...request }, 20_000) as Promise<AgencyReply | null>

test("the shown page is read without what is private or secret, and not at all while the user types", async () => {
  const tab = await open(`${services.support}docs/`, "Le pain de seigle")
  const { value = "" } = (await askAssistant({ op: "Extract", tab })) ?? {}
  expect(value).toBe("Laissez lever une nuit. Écrivez à [e-mail] ou lisez [lien] demain. Code [masqué]")
  expect(await askAssistant({ op: "Inspect", tab })).toMatchObject({
    ok: true,
    message: expect.stringContaining("Titre · 17 caractères"),
  })
  expect((await askAssistant({ op: "Reader", tab }))?.value).toContain("\nÉcrivez à claire@")
  expect((await askAssistant({ op: "Capture", tab }))?.value).toMatch(/^data:image\/png;base64,iVBO/)

  expect(await askAssistant({ op: "Console", tab, text: "start" })).toMatchObject({ message: "En écoute…" })
  await browser.runInPage(tab, "document.body.click()")
  await vi.waitFor(async () =>
    expect((await askAssistant({ op: "Console", tab }))?.message).toMatch(/· jeton \[masqué\]$/),
  )
  await browser.runInPage(tab, `document.querySelector("input").focus()`)
  expect(await askAssistant({ op: "Extract", tab })).toMatchObject({
    ok: false,
    message: "Aucun texte visible exploitable.",
  })
})
