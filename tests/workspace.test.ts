/*
 * Drives a browser against locally started services and checks the replies on two request
 * channels, workspace and agency. A request goes out through `vesk` in the interface, its reply is
 * kept there in a map under the request's id, and the test polls that map until the reply is there
 * or time is up. Set-up signs in and then opens a page of the bakery, so requests carry that
 * workspace as scope unless a test overrides it. Beside the replies, tests look at the browser's
 * state and at the `received` log of the services, which shows what really went out.
 */
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import type { AgencyReply, AgencyRequest, WorkspaceReply, WorkspaceRequest, WorkspaceStatus } from "@ferrune/protocol"
import { expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { SITES } from "./maker-pages.ts"
import { MakerServices, type Mood } from "./maker-services.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { share } from "./share.ts"

/**
 * Holds both the home folder and the browser's data, so removing it in the tear-down takes
 * everything that was saved.
 */
const folder = freshFolder()
const [bakery, workshop] = SITES.map(({ key }) => key) as [string, string]
let browser: DrivenBrowser
let services: MakerServices

/** Asks as the interface does, and gives the reply, or null when there is none in time. */
const ask = async (channel: "workspace" | "agency", request: object, patience = PATIENCE.timeout): Promise<unknown> => {
  // A fresh id for each call keeps a late reply to an earlier request from being taken for this
  // one.
  const id = crypto.randomUUID()
  // The map is made once and kept across calls. The default profile stands before the spread, so a
  // request can name another one, as the last test does.
  await browser.run(`
    globalThis.replies ??= new Map()
    vesk.on${channel === "workspace" ? "Workspace" : "Agency"}((reply) => replies.set(reply.id, reply))
    vesk.${channel}(${JSON.stringify({ id, profile: "default", ...request })})`)
  // The page answers null until the reply has come, so null here means "not yet" and the loop
  // tries again after 20 ms.
  for (const end = Date.now() + patience; Date.now() < end; await wait(20)) {
    const reply = await browser.run(`replies.get("${id}") ?? null`)
    if (reply !== null) return reply
  }
  // Some tests expect this null: a request that must be ignored gets no reply at all. They pass a
  // short patience so as not to wait out the full one.
  return null
}

const askWorkspace = (request: Partial<WorkspaceRequest>, patience?: number) =>
  ask("workspace", { scope: bakery, text: "", ...request }, patience) as Promise<WorkspaceReply | null>

/**
 * Waits for the active tab itself to have the title and to be done loading. Another tab with the
 * same title doesn't end the wait.
 */
const open = async (url: string, title: string) => {
  await browser.send({ _tag: "OpenTab", input: url })
  const { activeTabId } = await browser.until(title, ({ tabs, activeTabId }) =>
    tabs.some((tab) => tab.id === activeTabId && tab.title === title && !tab.loading),
  )
  // Can't be null here, since the condition above has matched it with the id of an existing tab.
  return activeTabId!
}

/**
 * Enters the support site through an address of the manage site. The tests that need a person's
 * name or a recipient call this first.
 */
const openSupport = () => open(`${services.manage}/api/manage/designer-sso?app=support&next=/`, "Support")

const setUp = async () => {
  services = await MakerServices.start()
  // The setting is known only once the services have started, and the browser must start after
  // both variables are set, since a process gets its environment when it starts.
  vi.stubEnv("FERRUNE_SERVICES", services.setting)
  // Files are saved below the home folder.
  vi.stubEnv("HOME", folder.path)
  browser = await DrivenBrowser.start(join(folder.path, "data"))
  // The first request may take longer than the panel waits, on a busy machine.
  await eventually(async () => (await askWorkspace({ op: "Feed", scope: "" }))?.status, "login")
  // The feed had to answer "login" first, which shows that the profile begins signed out. Signing
  // in must come before the bakery's page is opened.
  await open(`${services.manage}/manage/login?ok`, "Manage")
  await open(`${services.manage}/manage/s/${bakery}/crm`, "Boulangerie du Port · crm")
}
const tearDown = async () => {
  // The browser goes first, because it still uses the services and the folder.
  await browser.quit()
  services.stop()
  folder.remove()
}
share(setUp, tearDown)

test("the panel's requests are answered with the profile's own sign-in, for the workspace that it is in", async () => {
  expect((await browser.state()).workspaceId).toBe(bakery)

  const feed = await askWorkspace({ op: "Feed" })
  expect(feed).toMatchObject({ status: "ok", unread: 2 })
  // The feed gives whole addresses. Their origin is cut off so that the paths alone are compared,
  // in order.
  expect(feed?.rows.map(({ url }) => url.replace(services.manage, ""))).toEqual([
    `/manage/s/${bakery}/accounting/invoicing/invoices`,
    `/manage/s/${bakery}/chat`,
  ])
  expect((await askWorkspace({ op: "Search", text: "quai" }))?.rows).toHaveLength(1)
  // "Bonjour" has 7 letters, so the number in the answer shows that the text arrived whole.
  expect(await askWorkspace({ op: "Ask", text: "Bonjour" })).toMatchObject({
    answer: "Vous avez écrit 7 caractères.",
  })
  // The last request received is the one made by Ask, so no other request may be put between the
  // two lines.
  expect(services.received.at(-1)).toMatchObject({ cookies: "session=1", scope: bakery, origin: services.manage })
  // A scope other than the open workspace gets silence, not an error status, hence the 500 ms.
  expect(await askWorkspace({ op: "Feed", scope: workshop }, 500)).toBeNull()
})

const askAssistant = (request: Partial<AgencyRequest>) =>
  ask("agency", { scope: bakery, tab: "", ...request }) as Promise<AgencyReply | null>

test("the shown page is read without what is private or secret, and not at all while the user types", async () => {
  const tab = await open(`${services.support}docs/`, "Le pain de seigle")
  const { value = "" } = (await askAssistant({ op: "Extract", tab })) ?? {}
  // The address, the link and the code are each replaced by a mark in brackets, while the words
  // around them stay.
  expect(value).toBe("Laissez lever une nuit. Écrivez à [e-mail] ou lisez [lien] demain. Code [masqué]")
  // "Le pain de seigle" has 17 characters, spaces included.
  expect(await askAssistant({ op: "Inspect", tab })).toMatchObject({
    ok: true,
    message: expect.stringContaining("Titre · 17 caractères"),
  })
  // Unlike Extract, Reader keeps the e-mail address and the line breaks between paragraphs.
  expect((await askAssistant({ op: "Reader", tab }))?.value).toContain("\nÉcrivez à claire@")
  expect((await askAssistant({ op: "Capture", tab }))?.value).toMatch(/^data:image\/png;base64,iVBO/)

  expect(await askAssistant({ op: "Console", tab, text: "start" })).toMatchObject({ message: "En écoute…" })
  await browser.runInPage(tab, "document.body.click()")
  // Without a text, Console gives what it has heard so far. The page's message arrives some time
  // after the click, so the question is repeated.
  await vi.waitFor(
    async () => expect((await askAssistant({ op: "Console", tab }))?.message).toMatch(/· jeton \[masqué\]$/),
    PATIENCE,
  )
  // Offset 8 lies just after "Laissez " in the first paragraph and just after "Écrivez " in the
  // second. With a selection, Extract gives that part alone, trimmed at its end.
  await browser.runInPage(
    tab,
    `getSelection().setBaseAndExtent(document.querySelector("p").firstChild, 8, document.querySelectorAll("p")[1].firstChild, 8)`,
  )
  expect((await askAssistant({ op: "Extract", tab }))?.value).toBe("lever une nuit. Écrivez")
  // Focus in a field is enough to have the page refused, though its text is still there.
  await browser.runInPage(tab, `document.querySelector("input").focus()`)
  expect(await askAssistant({ op: "Extract", tab })).toMatchObject({
    ok: false,
    message: "Aucun texte visible exploitable.",
  })
})

test.each<[Mood, WorkspaceStatus]>([
  ["wrong", "unavailable"],
  ["failing", "unavailable"],
  ["endless", "unavailable"],
  ["redirecting", "offline"],
  ["signed-out", "login"],
])("a service that answers %s leaves the panel with a status", async (mood, status) => {
  services.mood = mood
  // Remembered so that the check below sees the requests of this case alone.
  const asked = services.received.length
  expect(await askWorkspace({ op: "Feed" })).toMatchObject({ status, rows: [] })
  // Exactly one entry: a second try, or a redirect followed to another host of these services,
  // would add to the list.
  expect(services.received.slice(asked).map(({ host }) => host)).toEqual(["127.0.0.1"])
  services.mood = "usual"
})

test("the home page's data belongs to the workspace that is signed in", async () => {
  // No support page has been opened yet, so `person` is null, while the workspaces, meetings and
  // tasks are already there.
  const home = await askAssistant({ op: "Vizer" })
  expect(JSON.parse(home?.value ?? "{}")).toEqual({
    person: null,
    spaces: SITES.map(({ key, name, host }) => ({ key, name, host })),
    meetings: ["9:30 · Devis de mariage", "11:00 · Livraison & factures", "14:15 · Visite de l’atelier"],
    tasks: 3,
  })
  await openSupport()
  const { person } = JSON.parse((await askAssistant({ op: "Directory" }))?.value ?? "{}")
  expect(person).toEqual({ name: "Claire Morvan", organisation: "Groupe du Port", role: "Gérante" })
  const overview = JSON.parse((await askAssistant({ op: "Overview" }))?.value ?? "[]")
  expect(overview.map(({ count }: { count: number }) => count)).toEqual([1, 2, 1, 0])
  // The support site is on another host name than 127.0.0.1. Requests there must carry an empty
  // scope, so the workspace's key isn't passed on to it.
  expect(services.received.every(({ host, scope }) => host === "127.0.0.1" || scope === "")).toBe(true)
})

test("a support request goes out once, to the recipient that the user saw", async () => {
  await openSupport()
  const tab = await open(`${services.support}docs/`, "Le pain de seigle")
  const request = { tab, subject: " Four ", text: "Il chauffe trop." }
  // The value of this reply stands for the recipient that was shown. Ticket wants it back and
  // refuses any other, as "another" shows, before anything is posted.
  const recipient = await askAssistant({ op: "Recipient", tab })
  expect(recipient).toMatchObject({ ok: true, message: "Groupe du Port · claire@boulangerie.example" })
  // A function, because the log is read twice: after the refusal and after the sending.
  const posts = () => services.received.filter(({ path, method }) => path === "/api/espace" && method === "POST")
  expect(await askAssistant({ op: "Ticket", ...request, recipient: "another" })).toMatchObject({ ok: false })
  expect(posts()).toEqual([])
  const sent = await askAssistant({ op: "Ticket", ...request, recipient: recipient?.value ?? "" })
  expect(sent).toMatchObject({ message: "Demande créée.", value: `${services.support}espace/t/demande-1` })
  const body = { op: "new", lang: "fr", subject: "Four", text: "Il chauffe trop." }
  // The list must match in length too, so a second post would fail here. The spaces around " Four
  // " are gone from the subject.
  expect(posts()).toMatchObject([{ body, origin: new URL(services.support).origin }])
})

test("a capture is edited in place of the page, and saved among the downloads", async () => {
  const tab = (await browser.state()).activeTabId!
  const { value: png = "" } = (await askAssistant({ op: "Capture", tab })) ?? {}
  // The same picture is refused before Edit and accepted after it, so it's the open editor that
  // makes the difference, not the image.
  expect(await askAssistant({ op: "Save", tab, png })).toMatchObject({ message: "Image absente ou trop volumineuse." })
  expect(await askAssistant({ op: "Edit", tab })).toMatchObject({ ok: true })
  expect(await askAssistant({ op: "Save", tab, png })).toMatchObject({
    message: "PNG enregistré dans Téléchargements.",
  })
  const { downloads } = await browser.until("the picture is listed", (state) => state.downloads.length === 1)
  expect(downloads[0]).toMatchObject({ name: expect.stringMatching(/^Ferrune-[\da-f-]{36}\.png$/) })
  // Sent without waiting for a reply. Once the page is restored, Save must be refused again.
  await browser.run(`vesk.agency(${JSON.stringify({ id: "r", profile: "default", scope: "", op: "Restore", tab })})`)
  expect(await askAssistant({ op: "Save", tab, png })).toMatchObject({ ok: false })
})

test("tabs are grouped, compared, narrowed and laid out side by side", async () => {
  const support = await openSupport()
  const tab = await open(`${services.support}docs/`, "Le pain de seigle")
  const other = (await browser.state()).tabs.find(({ id }) => id === support)!
  const compared = await askAssistant({ op: "Compare", tab, text: other.id, otherUrl: other.url })
  // Page A is the tab that was asked about and Page B the one named in `text`. The `s` flag lets
  // the dot run across line breaks.
  expect(compared?.value).toMatch(/^Page A · localhost\nLaissez .*\n\nPage B · localhost\nSupport/s)
  const watch = { op: "Watch", tab: other.id, otherUrl: other.url } as const
  const before = await askAssistant(watch)
  expect(before?.value).toMatch(/^[\da-f]{64}$/)
  // An unchanged page must give the same value twice. Otherwise the difference after the edit
  // below would prove nothing.
  expect((await askAssistant(watch))?.value).toBe(before?.value)
  await browser.runInPage(other.id, `document.querySelector("p").textContent = "Autre chose"`)
  expect((await askAssistant(watch))?.value).not.toBe(before?.value)

  expect(await askAssistant({ op: "Resize", tab, text: "mobile" })).toMatchObject({
    message: "Largeur cible · 390 px",
  })
  await eventually(() => browser.runInPage(tab, "innerWidth"), 390)

  // "none" is the id of no tab and is left out, so three ids give a group of 2. The blank subject
  // falls back to the name "Client".
  const text = [tab, other.id, "none"].join("|")
  expect(await askAssistant({ op: "GroupClient", text, subject: "  " })).toMatchObject({ message: "Groupe créé · 2" })
  expect((await browser.state()).groups).toMatchObject([{ name: "Client", color: "Blue" }])
  expect(await askAssistant({ op: "GroupClient", text })).toMatchObject({ ok: false })

  const pages = ["crm", "chat"].map((page) => `${services.manage}/manage/s/${bakery}/${page}`)
  expect(await askAssistant({ op: "Layout", text: JSON.stringify(pages) })).toMatchObject({ ok: true })
  const { splits } = await browser.until("the layout is open", (state) => state.splits.length === 1)
  expect(splits[0]?.tabs).toHaveLength(2)

  const sleep = await askAssistant({ op: "Sleep" })
  const rows = JSON.parse(sleep?.value ?? "[]") as ReadonlyArray<{ id: string; asleep: boolean }>
  // The two tabs of the layout are the ones still awake, listed in the layout's order.
  expect(rows.filter(({ asleep }) => !asleep).map(({ id }) => id)).toEqual(splits[0]?.tabs)
})

test("a local server is shown in three widths at once, in a window that can be closed", async () => {
  // Gives one result for each window besides the main one, so an empty list means that no other
  // window is open.
  const inWindow = async (code: string) => browser.ask({ _tag: "RunInOtherWindows", code })
  const { port } = new URL(services.manage)
  const { workspaceId: scope } = await browser.state()
  const missing = await askAssistant({ op: "Triple", text: "1024", scope })
  expect(missing).toMatchObject({ ok: false, message: "Serveur local indisponible." })
  await eventually(() => inWindow("1"), [])
  const opened = await askAssistant({ op: "Triple", text: port, scope })
  expect(opened).toMatchObject({ value: "Trois aperçus ouverts." })
  // The results are nested by window, then by pane, then by frame, which is why the width is
  // unpacked from two brackets below.
  const panes = `Promise.all([...document.querySelectorAll("controlledframe[src^='http:']")].map((pane) =>
    pane.executeScript({ code: "[innerWidth, document.title]" })))`
  await eventually(async () => {
    const widths = ((await inWindow(panes)) as Array<Array<[[number, string]]>>)[0]?.map(([[width]]) => width) ?? []
    // Sorted, because the order of the panes doesn't matter here, and rounded to tens to allow a
    // few pixels: 390 gives 39 and 768 gives 77.
    return widths.toSorted((one, other) => one - other).map((width) => Math.round(width / 10))
  }, [39, 77, 128])
  const close = `document.querySelector("iframe").contentDocument.querySelector("[aria-label=Close]")`
  // The button sits in a framed document that loads later, and clicking it before it's there would
  // throw.
  await eventually(() => inWindow(`${close} !== null`), [true])
  await inWindow(`${close}.click()`)
  await eventually(() => inWindow("1"), [])
})

test("a workspace opens in a profile of its own, which shares neither the sign-in nor the home page", async () => {
  const text = JSON.stringify({ density: "compact", hidden: ["docs"], widgets: [], library: ["tools"] })
  expect(await askAssistant({ op: "Preferences", text })).toMatchObject({ ok: true, message: "Enregistré" })
  expect(await askAssistant({ op: "Preferences" })).toMatchObject({ value: text })
  // The text is a workspace's key, a space and a name. Without its first character the key fits no
  // workspace, so there is neither a reply nor a new profile.
  expect(await askWorkspace({ op: "Isolate", text: `${workshop.slice(1)} Atelier` }, 500)).toBeNull()
  expect((await browser.state()).profiles).toHaveLength(1)

  // The reply isn't looked at, since the outcome is read from the browser's state. The extra
  // spaces must not end up in the profile's name.
  await askWorkspace({ op: "Isolate", text: `${workshop}  Atelier Lumen ` }, 500)
  const isolated = await browser.until(
    "the profile is open",
    ({ profiles, tabs }) => profiles.length === 2 && tabs[0]?.title === "Connexion",
  )
  const profile = isolated.activeProfileId
  expect(isolated.profiles.find(({ id }) => id === profile)?.name).toBe("Atelier Lumen")
  expect(isolated.workspaceId).toBe("")
  // This is the JSON text "null", meaning that nothing is stored for this profile, though the
  // first one has just saved its preferences.
  expect(await askAssistant({ op: "Preferences", profile, scope: "" })).toMatchObject({ value: "null" })
})
