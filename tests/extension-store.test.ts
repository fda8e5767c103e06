/*
 * Takes a packed extension through its life against a local store: installed, updated, removed,
 * and cut short by the browser's end. The store packs anew at each download from four variables of
 * this file, so a test publishes a version by changing them. An update then needs time skipped,
 * for the look at the store, and the workers ended, so that nothing of the old version runs. What
 * an extension went through comes back by way of its storage, its worker, its content script and a
 * mark on the page.
 */
import { once } from "node:events"
import { existsSync, readFileSync, writeFileSync } from "node:fs"
import { createServer, type Server } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { setTimeout } from "node:timers/promises"
import { expect, test, vi } from "vitest"
import { Publisher } from "../packages/extensions/src/store/package-fixture.ts"
import { ControlClient } from "./control-client.ts"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { PATIENCE } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"

/**
 * Skipped in one go to make the next look at the store due.
 */
const FIVE_HOURS = 5 * 3_600_000

/** It keeps what happened to each of its versions, and tells every page. */
const WORKER = `
  const { version } = chrome.runtime.getManifest()
  const keep = (what) => chrome.storage.local.set({ [version]: what })
  chrome.runtime.onInstalled.addListener(({ reason, previousVersion = "" }) => keep(reason + previousVersion))
  chrome.runtime.onStartup.addListener(() => keep("startup"))
  chrome.runtime.onMessage.addListener(async () => {
    for (;;) {
      const kept = await chrome.storage.local.get()
      if (version in kept) return JSON.stringify(kept)
    }
  })`

/**
 * The answer lands on the page's root element, where `tellsPage` can read it from outside the
 * extension.
 */
const CONTENT = `chrome.runtime.sendMessage("").then((answer) => { document.documentElement.dataset.told = answer })`

const publisher = new Publisher()
const { id } = publisher
const folder = freshFolder()
const questions = questionsOf(() => browser)
let site: Awaited<ReturnType<typeof startSite>>
let store: Server
let browser: DrivenBrowser
const RIGHTS = ["storage", "tabs"]
/**
 * What the store offers at this moment. `pack` and the store read these at each request, so a
 * change counts from the next one on, and `begin` sets them back for each test that needs it.
 */
let version = ""
let rights = RIGHTS
let worker = WORKER
let content = CONTENT

const pack = () =>
  publisher.pack({
    "manifest.json": JSON.stringify({
      manifest_version: 3,
      name: "Packed",
      version,
      background: { service_worker: "worker.js" },
      permissions: rights,
      content_scripts: [{ matches: ["http://127.0.0.1/*"], js: ["content.js"] }],
    }),
    "worker.js": worker,
    "content.js": content,
  })

/** Speaks the update protocol: it says which version there is, and hands it out. */
const startStore = async (): Promise<Server> => {
  const server = createServer(({ url = "", headers }, response) => {
    // Handing out the package is settled first, as this address has no query of the kind that is
    // read below.
    if (url.startsWith("/packed")) return response.end(pack())
    // From `id=abc&v=1.0` this takes `abc` and `1.0`. A first installation names no version, so
    // `installed` is empty and differs from whatever is offered.
    const [asked = "", installed = ""] =
      /id=(\w+)(?:&v=([\d.]+))?/.exec(new URL(url, "http://store").searchParams.get("x") ?? "")?.slice(1) ?? []
    // Any other version counts as an update, as the numbers aren't compared. An unknown id gets
    // `noupdate`, which is how a missing extension shows.
    const status = asked === id && installed !== version ? "ok" : "noupdate"
    // The `&amp;` is XML for `&`, so the address comes out right only if the answer is read as
    // XML. The path still begins with `/packed` either way.
    const offer = status === "ok" ? `codebase="http://${headers.host}/packed?a=1&amp;b=2" version="${version}"` : ""
    response.end(
      `<gupdate><app appid="${asked}" status="ok"><updatecheck status="${status}" ${offer}/></app></gupdate>`,
    )
  })
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  return server
}

const installed = async () => (await browser.state()).extensions.map((one) => `${one.name} ${one.version}`)

/** What the extension tells a page that loads now. */
const tellsPage = async (path: string): Promise<unknown> => {
  await browser.send({ _tag: "OpenTab", input: site.url(path) })
  const { activeTabId } = await browser.until(path, ({ tabs, activeTabId }) =>
    tabs.some((tab) => tab.id === activeTabId && tab.title === `Page ${path}`),
  )
  // The mark is undefined until the worker has answered, and the check for text fails until then,
  // which keeps the wait going.
  return vi.waitFor(async () => {
    const told = await browser.runInPage(String(activeTabId), "document.documentElement.dataset.told")
    expect(told).toBeTypeOf("string")
    return told
  }, PATIENCE)
}

const setUp = async () => {
  site = await startSite()
  store = await startStore()
  // The port is known only once the store listens, and the address must stand in the environment
  // before the browser starts.
  process.env.FERRUNE_EXTENSION_STORE = `http://127.0.0.1:${(store.address() as AddressInfo).port}/update`
  browser = await DrivenBrowser.start(folder.path)
}

const tearDown = async () => {
  await browser.quit()
  site.close()
  store.close()
  folder.remove()
}
share(setUp, tearDown)

/**
 * Ends once the question is answered, not once the extension is there. A test that needs it
 * running waits on `installed` or `tellsPage`.
 */
const install = async () => {
  await browser.send({ _tag: "InstallExtension", id })
  await questions.answer("Add Extension")
}

/** The new version comes once nothing of the one before it runs. */
const replaced = async (by: string) => {
  // The look at the store comes first, then the workers end, as the new version waits for the old
  // one to stop.
  await browser.ask({ _tag: "SkipTime", milliseconds: FIVE_HOURS })
  await browser.endWorkers()
  await vi.waitFor(async () => expect(await installed()).toEqual([`Packed ${by}`]), PATIENCE)
}

/** This version alone, as if there had never been another. */
const begin = async (first: string) => {
  // The four variables are set before anything else, so a test changes them after this call, not
  // before. Nothing is installed here.
  version = first
  rights = RIGHTS
  worker = WORKER
  content = CONTENT
  if ((await installed()).length > 0) await browser.send({ _tag: "UninstallExtension", id })
  // The folder has to be gone before a test installs again, or it could meet what the last one
  // stored.
  await vi.waitFor(() => expect(existsSync(join(folder.path, "Extensions", id))).toBe(false), PATIENCE)
}

test("an extension is installed with the user's leave, is updated, and goes with all that it kept", async () => {
  await begin("1.0")
  await browser.send({ _tag: "InstallExtension", id })
  const question = await questions.answer("Cancel")
  expect(question).toContain("Add “Packed”?")
  expect(question).toContain("Read and change your data on 127.0.0.1")
  // A cancelled installation leaves neither a state in the window nor a folder.
  await browser.until("the end", ({ extensionInstall }) => extensionInstall === null)
  expect(existsSync(join(folder.path, "Extensions", id))).toBe(false)

  await install()
  await vi.waitFor(async () => expect(await installed()).toEqual(["Packed 1.0"]), PATIENCE)
  // Each version writes its reason under its own number, with the version before it joined on. So
  // the first gives `install`, and the update below adds `update1.0` under 1.1 while the old entry
  // stays.
  expect(await tellsPage("first")).toBe('{"1.0":"install"}')

  version = "1.1"
  await replaced("1.1")
  expect(await tellsPage("second")).toBe('{"1.0":"install","1.1":"update1.0"}')

  await browser.send({ _tag: "UninstallExtension", id })
  await vi.waitFor(async () => expect(await installed()).toEqual([]), PATIENCE)
  await vi.waitFor(() => expect(existsSync(join(folder.path, "Extensions", id))).toBe(false), PATIENCE)
  // The store still offers 1.1, and the entry for 1.0 is missing from the answer, so the storage
  // went with the removal.
  await install()
  expect(await tellsPage("third")).toBe('{"1.1":"install"}')
})

test("an update waits until an extension has done its work, also in an offscreen document", async () => {
  await begin("1.0")
  rights = [...RIGHTS, "offscreen"]
  // The document stays open until a message arrives, so the test decides when the work is done.
  // Any file of the extension will do as its address.
  worker = `${WORKER}
    chrome.offscreen.createDocument({ url: "content.js", reasons: ["USER_MEDIA"], justification: "Records" })
    chrome.runtime.onMessage.addListener(() => void chrome.offscreen.closeDocument())`
  await install()
  await vi.waitFor(async () => expect(await installed()).toEqual(["Packed 1.0"]), PATIENCE)
  // It takes a moment to begin.
  await setTimeout(3_000)
  version = "1.1"
  // Nothing can be awaited when the point is that nothing happens. So the time is skipped, a pause
  // leaves room for a wrong update, and then the old version must still be there.
  const isKept = async () => {
    await browser.ask({ _tag: "SkipTime", milliseconds: FIVE_HOURS })
    await setTimeout(4_000)
    expect(await installed()).toEqual(["Packed 1.0"])
  }
  await isKept()
  // The first pass had a worker that might have held the update back. With the workers ended, the
  // offscreen document alone has to do it.
  await browser.endWorkers()
  await isKept()
  // The content script of this page sends the message that closes the document, and from here the
  // update may come.
  await tellsPage("recorded")
  await replaced("1.1")
})

test("an update that may do more comes only with the user's leave", async () => {
  await begin("1.1")
  await install()
  expect(await tellsPage("before")).toBe('{"1.1":"install"}')
  // A further permission is what turns a silent update into a question. The version alone would
  // not.
  rights = [...rights, "downloads"]
  version = "1.2"
  await browser.ask({ _tag: "SkipTime", milliseconds: FIVE_HOURS })
  const question = await questions.answer("Cancel")
  expect(question).toContain("Allow “Packed” more?")
  expect(question).toContain("Manage your downloads")
  // The site was granted at the installation, so the question lists just what is new.
  expect(question).not.toContain("127.0.0.1")
  // The refused 1.2 is passed over by a newer one, which is asked about again.
  version = "1.3"
  // The next look at the store is planned only once this one is over.
  const untilAsked = async () => {
    await browser.ask({ _tag: "SkipTime", milliseconds: FIVE_HOURS })
    expect(await questions.isAsked()).toBe(true)
  }
  // The interval gives each skip a second to lead to a look and a question, before the time is
  // moved again.
  await vi.waitFor(untilAsked, { ...PATIENCE, interval: 1_000 })
  await questions.answer("Allow")
  await replaced("1.3")
  // The version before it is told as 1.1, since 1.2 was refused and never ran.
  expect(await tellsPage("fourth")).toBe('{"1.1":"install","1.3":"update1.1"}')
})

test("an updated extension comes back into open pages, where the version before it is done", async () => {
  await begin("1.0")
  rights = ["scripting", "tabs", "http://127.0.0.1/*"]
  // Version 1.0 adds a style to the page that sends a message, and any later one removes the same
  // text. So the update has to be able to take back what the version before it put in. On an
  // update, the worker also puts the new content script into the open page and calls it.
  worker = `
    const { version } = chrome.runtime.getManifest()
    const change = version === "1.0" ? chrome.scripting.insertCSS : chrome.scripting.removeCSS
    chrome.runtime.onMessage.addListener((from, { tab }, answer) => {
      change({ target: { tabId: tab.id }, css: "h1 { opacity: 0.5 }" }).then(() => answer(from + " heard by " + version))
      return true
    })
    chrome.runtime.onInstalled.addListener(async ({ reason }) => {
      if (reason !== "update") return
      const [tab] = await chrome.tabs.query({ title: "Page open" })
      await chrome.scripting.executeScript({ target: { tabId: tab.id }, files: ["content.js"] })
      await chrome.tabs.sendMessage(tab.id, "called")
    })`
  // Each piece of news is added to the mark and closed with a bar, so several scripts in one page
  // can report side by side. The `ask` event makes those that still live there send again.
  content = `
    const { version } = chrome.runtime.getManifest()
    const tell = (text) => { document.documentElement.dataset.told = (document.documentElement.dataset.told ?? "") + text + "|" }
    const ask = () => chrome.runtime.sendMessage(version).then(tell, ({ message }) => tell(version + " fails: " + message))
    chrome.runtime.onMessage.addListener((text) => tell(version + " " + text))
    document.addEventListener("ask", ask)
    ask()`
  await install()
  expect(await tellsPage("open")).toBe("1.0 heard by 1.0|")
  const tab = String((await browser.state()).activeTabId)
  // Waits for that many pieces of news, then empties the mark for the next round. The closing bar
  // leaves an empty text at the end, so `a|b|` splits into three for a count of two. The result is
  // sorted, as two scripts answer in no fixed order, which puts the empty text first.
  const takeTold = async (count: number) => {
    const told = await vi.waitFor(async () => {
      const texts = String(await browser.runInPage(tab, "document.documentElement.dataset.told")).split("|")
      expect(texts).toHaveLength(count + 1)
      return texts
    }, PATIENCE)
    await browser.runInPage(tab, `document.documentElement.dataset.told = ""`)
    return told.toSorted()
  }
  await takeTold(1)
  version = "1.1"
  await replaced("1.1")
  // Both pieces come from the new script. The one of 1.0 is still in the page, but the call no
  // longer reaches it.
  expect(await takeTold(2)).toEqual(["", "1.1 called", "1.1 heard by 1.1"])
  // Content scripts of both versions share the page's document, so both hear the event. The old
  // one's message fails with an invalidated context, and the new one's is answered.
  await browser.runInPage(tab, `document.dispatchEvent(new Event("ask"))`)
  expect(await takeTold(2)).toEqual(["", "1.0 fails: Extension context invalidated.", "1.1 heard by 1.1"])
  // Opacity is 1 again and not 0.5, so the new version has removed the style that 1.0 inserted.
  expect(await browser.runInPage(tab, `getComputedStyle(document.querySelector("h1")).opacity`)).toBe("1")
})

test("a removal that the browser's end cut short is finished at the next start, with what the extension stored", async () => {
  await begin("1.3")
  await install()
  expect(await tellsPage("stored")).toBe('{"1.3":"install"}')
  await browser.quit()
  // The file marks a removal as begun. Written while the browser is closed, it gives the state
  // that a removal leaves when the end comes in between.
  writeFileSync(join(folder.path, "Extensions", id, "removed"), "")
  browser = await DrivenBrowser.start(folder.path)
  await vi.waitFor(() => expect(existsSync(join(folder.path, "Extensions", id))).toBe(false), PATIENCE)
  await install()
  // A lone entry from a fresh installation shows that the old storage is gone as well as the
  // folder.
  expect(await tellsPage("fifth")).toBe('{"1.3":"install"}')
})

test("an extension hears of its update also when the browser is killed before it could", async () => {
  await begin("1.0")
  await install()
  expect(await tellsPage("killed")).toBe('{"1.0":"install"}')
  // The loop holds the worker for five seconds before its listeners are added, so the browser
  // can't tell it of the update before it is killed.
  worker = `for (const begun = Date.now(); Date.now() - begun < 5_000; );${WORKER}`
  version = "1.1"
  await replaced("1.1")
  const state = () => readFileSync(join(folder.path, "Extensions", id, "state.json"), "utf8")
  // The kill has to wait until the new version is on disk. Earlier, the next start could find 1.0
  // and have no update to tell of.
  await vi.waitFor(() => expect(state()).toContain('"version":"1.1"'), PATIENCE)
  await browser.quit("SIGKILL")
  browser = await DrivenBrowser.start(folder.path)
  expect(await tellsPage("later")).toBe('{"1.0":"install","1.1":"update1.0"}')
})

test("the store's own pages install as the settings do, and no other page can", async () => {
  await begin("1.0")
  const origin = "https://chromewebstore.google.com"
  await browser.ask({ _tag: "StandInFor", origin, html: "<title>The store</title>" })
  await browser.send({ _tag: "OpenTab", input: `${origin}/detail/${id}` })
  const { tabs } = await browser.until("the store", (state) => state.tabs.some(({ title }) => title === "The store"))
  const tab = String(tabs.find(({ title }) => title === "The store")?.id)
  // The calls of the store's page take a callback, so each is wrapped in a promise that ends with
  // what the callback gets.
  const ask = (name: string, given: unknown) =>
    browser.runInPage(tab, `new Promise((end) => chrome.webstorePrivate.${name}(${JSON.stringify(given)}, end))`)
  // The call is begun and not awaited, as it ends only with the user's answer, and the question
  // has to be answered in between.
  const press = async (answer: string) => {
    const pressed = ask("beginInstallWithManifest3", { id })
    expect(await questions.answer(answer)).toContain("Add “Packed”?")
    return pressed
  }
  // The entries are awaited one after the other, so the list of extensions is read after the
  // answer was given.
  expect([await press("Cancel"), await installed()]).toEqual(["user_cancelled", []])
  expect([await ask("getExtensionStatus", id), await press("Add Extension")]).toEqual(["installable", ""])
  expect([await ask("getExtensionStatus", id), await installed()]).toEqual(["enabled", ["Packed 1.0"]])
  // The page supplies this text, and one that isn't an id has to end in an error and no question.
  expect(await ask("beginInstallWithManifest3", { id: "../.." })).toBe("unknown_error")
  await tellsPage("other")
  const other = String((await browser.state()).activeTabId)
  expect(await browser.runInPage(other, "typeof globalThis.chrome?.webstorePrivate")).toBe("undefined")
})

test("no tab shows a page of an extension that is gone", async () => {
  await begin("1.0")
  await install()
  await vi.waitFor(async () => expect(await installed()).toEqual(["Packed 1.0"]), PATIENCE)
  const address = `chrome-extension://${id}/content.js`
  const shown = async () => (await browser.state()).tabs.filter(({ url }) => url === address)
  const open = async () => {
    await browser.send({ _tag: "OpenTab", input: address })
    await vi.waitFor(async () => expect(await shown()).toHaveLength(1), PATIENCE)
  }
  await open()
  await browser.send({ _tag: "UninstallExtension", id })
  // Removing the extension closes the tab that shows its page. Opened again, the address gives a
  // tab with a failed load, as nobody serves it any more.
  await vi.waitFor(async () => expect(await shown()).toEqual([]), PATIENCE)
  await open()
  const failed = { problem: expect.objectContaining({ _tag: "LoadFailed" }) }
  await vi.waitFor(async () => expect(await shown()).toMatchObject([failed]), PATIENCE)
})

test("an extension that is removed while it starts is gone", async () => {
  await begin("1.0")
  // Left running, so that the removal can come as soon as the extension shows in the state, while
  // its installation may still be under way.
  const installing = install()
  await browser.until("the start", ({ extensions }) => extensions.length > 0)
  await browser.send({ _tag: "UninstallExtension", id })
  await installing
  await vi.waitFor(() => expect(existsSync(join(folder.path, "Extensions", id))).toBe(false), PATIENCE)
})

test("an extension that can't be had says why", async () => {
  // Built like an id but unknown to the store, which answers `noupdate`, and that becomes the
  // message below.
  const other = "p".repeat(32)
  await browser.send({ _tag: "InstallExtension", id: other })
  const { extensionInstall } = await browser.until("the failure", (state) => state.extensionInstall?._tag === "Failed")
  expect(extensionInstall).toEqual({ _tag: "Failed", id: other, message: "The store doesn't have it" })
})

test("an agent that makes an extension hears what its worker fails with, also when that never starts", async () => {
  await browser.send({ _tag: "RunAction", id: "ToggleAgentControl" })
  // The control can be reached only some time after the switch, so connecting is tried until it
  // works.
  const agent = await vi.waitFor(() => ControlClient.connect(folder.path), PATIENCE)
  expect(await agent.ask("extension_install", { id: "packed" })).toContain('Invalid: "packed" names no extension')
  const errors = async () => {
    const logs = await agent.ask<ReadonlyArray<object>>("extension_logs", { id, level: "error" })
    return logs.map((entry) => ({ ...entry, time: 0, seq: 0 }))
  }
  // Each key is the whole text of a worker and each value what the log should hold. The first
  // can't be parsed and so never runs, while the second starts and fails at a message.
  const failures = {
    "let x = ;": "The worker did not start: Uncaught SyntaxError",
    "chrome.runtime.onMessage.addListener(() => { throw new Error('Heard') })": "Error in event handler: Error: Heard",
  }
  for (const [text, message] of Object.entries(failures)) {
    await begin("1.0")
    // Set after `begin`, which would put the ordinary worker back.
    worker = text
    // Begun without awaiting, as it ends only once the user has answered the question below.
    const installed = agent.ask("extension_install", { id: `https://store/detail/packed/${id}` })
    expect(await questions.answer("Allow Once")).toContain(id)
    expect(await installed).toBeNull()
    // The content script of this page sends the message that the second worker throws on. For the
    // first, the failure is logged without it.
    await browser.send({ _tag: "OpenTab", input: site.url("heard") })
    const told = { context: "worker", line: 1, message: expect.stringContaining(message) }
    await vi.waitFor(async () => expect(await errors()).toContainEqual(expect.objectContaining(told)), PATIENCE)
  }
  for (const pinned of [false, true]) {
    await agent.ask("extension_pin", { id, pinned })
    expect((await browser.state()).extensions).toMatchObject([{ id, pinned }])
  }
  // The removal, too, waits for the user's answer, so it is awaited only after the question.
  const removed = agent.ask("extension_uninstall", { id })
  expect(await questions.answer("Allow Once")).toContain("Remove Packed?")
  await removed
  expect(await installed()).toEqual([])
  agent.close()
})
