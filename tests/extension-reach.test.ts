/*
 * Checks how far extensions get into pages, tabs and pins, with three that differ mainly in their
 * rights to sites. Code is run in an extension's worker by `ask`, pages are opened by `open`, and
 * the outcome is read from the browser's state or from the page. The site answers under two host
 * names, so one server stands for a site that an extension may reach and one that it may not.
 * Browser, tabs and workers are shared by the tests, so what one leaves behind, such as a disabled
 * button or a count of presses, is there for the next.
 */
import { setTimeout as wait } from "node:timers/promises"
import type { BrowserState } from "@ferrune/protocol"
import { expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

/** Without any site, with one of two, and with all. */
const BARE = "abcdefghijklmnopabcdefghijklmnop"
const WIDE = "aabbccddeeffgghhaabbccddeeffgghh"
const SITE = "ponmlkjihgfedcbaponmlkjihgfedcba"

const NAMES = ["Bare", "Allowed", "Wide"]

const folder = freshFolder()
let site: Awaited<ReturnType<typeof startSite>>
let browser: DrivenBrowser
const user = userOf(() => browser)
const questions = questionsOf(() => browser)

/**
 * Writes one extension to the folder. Its worker counts presses in a global that `ask` can read
 * and reset, and opens `page.html` in the background, titled with the extension's name, which
 * tells the tests that the worker runs. `rights` is spread last, so it can add to the manifest or
 * replace what stands before it.
 */
const place = (id: string, name: string, rights: object): void =>
  placeExtension(
    folder.path,
    id,
    { name, background: { service_worker: "worker.js" }, action: {}, ...rights },
    {
      "worker.js": `
        globalThis.pressed = 0
        chrome.action.onClicked.addListener(() => pressed++)
        chrome.tabs.create({ url: "page.html", active: false })
        // Chromium ends a worker that rests.
        setInterval(() => chrome.runtime.getPlatformInfo(), 10_000)`,
      "page.html": `<title>${name}</title><script src="page.js"></script>`,
      // Its first comment keeps our script out.
      "raw.html": `<!-- <head> --><!doctype html><script src="raw.js"></script>`,
      "raw.js": `
        const helper = fetch("ferrune-api.js").then((file) => file.text()).then((text) => /helper\\W+([a-p]{32})/.exec(text)[1])
        chrome.runtime.onMessage.addListener(({ ask }, _, respond) => {
          if (ask) helper.then((id) => chrome.runtime.sendMessage(id, ask)).then(respond)
          return ask !== undefined
        })`,
      "early.js": `document.documentElement.dataset.early = "there"`,
      "late.js": `document.documentElement.dataset.late = "there"`,
      "page.js": `chrome.runtime.onMessage.addListener((message, _, respond) => {
        if (typeof message === "string") respond("heard " + message)
      })`,
    },
  )

const setUp = async () => {
  const commands = { look: { suggested_key: "Alt+R" } }
  site = await startSite()
  place(BARE, "Bare", { permissions: ["activeTab", "declarativeContent", "scripting"], commands })
  place(SITE, "Allowed", { permissions: ["scripting", "activeTab"], host_permissions: ["http://127.0.0.1/*"] })
  place(WIDE, "Wide", {
    permissions: ["scripting", "activeTab", "declarativeNetRequestWithHostAccess"],
    host_permissions: ["<all_urls>"],
    content_scripts: [
      { matches: ["<all_urls>"], js: ["early.js"], run_at: "document_start", world: "MAIN" },
      { matches: ["*://*.google.com/*", "https://other.example/*"], js: ["late.js"] },
    ],
  })
  browser = await DrivenBrowser.start(folder.path)
  // The tab with an extension's name is opened by its worker, so once the three are there, `ask`
  // has workers to run code in.
  for (const name of NAMES) await tabOf(name)
}

const tearDown = async () => {
  await browser.quit()
  site.close()
  folder.remove()
}
share(setUp, tearDown)

const titled = (title: string) => (state: BrowserState) => state.tabs.find((tab) => tab.title === title)

/**
 * `until` gives back a state in which the tab was found, which is why the second lookup can't come
 * up empty.
 */
const tabOf = async (title: string) =>
  titled(title)(await browser.until(title, (state) => titled(title)(state) !== undefined))!.id

/** What the code gives in that extension's worker, or fails with. */
const ask = (name: string, code: string): Promise<unknown> => {
  // The code becomes the body of an arrow function, so it may be an expression or a block in
  // braces. A block that returns nothing gives null. A failure comes back as its message and isn't
  // thrown, so a test can match on either outcome.
  const answer = `(async () => ${code})().then((value) => value ?? null, ({ message }) => message)`
  return browser.ask({ _tag: "RunInWorker", name, code: answer })
}

const addressOf = (path: string, host: string) => site.url(path).replace("127.0.0.1", host)

const open = async (path: string, host = "127.0.0.1") => {
  await browser.send({ _tag: "OpenTab", input: addressOf(path, host) })
  await browser.until(path, ({ tabs, activeTabId }) =>
    tabs.some(({ id, title }) => id === activeTabId && title === `Page ${path}`),
  )
  return tabOf(`Page ${path}`)
}

const pressButton = async (id: string) => {
  const { activeProfileId: profile } = await browser.state()
  const anchor = { x: 100, y: 30, width: 30, height: 30 }
  await browser.send({ _tag: "ActivateExtension", profile, id, anchor, alignment: "bottom right", menu: false })
}

/**
 * It is pasted into other code and read in the worker at that moment, so it means the tab that is
 * active then, not the one that was active when the test began.
 */
const ACTIVE = "(await chrome.tabs.query({ active: true }))[0].id"

test("rules for pages open the button to the user, and tell the extension nothing of the page", async () => {
  // Starts from a disabled button and no rules, so that only the new rule can open the button. The
  // count goes back to 0 last, so a press under the rule before doesn't count for this one.
  const setRule = (matcher: string) =>
    ask(
      "Bare",
      `{
        const { PageStateMatcher, ShowAction, onPageChanged } = chrome.declarativeContent
        await chrome.action.disable()
        await new Promise((resolve) => onPageChanged.removeRules(undefined, resolve))
        const rule = { conditions: [new PageStateMatcher(${matcher})], actions: [new ShowAction()] }
        await new Promise((resolve) => onPageChanged.addRules([rule], resolve))
        return globalThis.pressed = 0
      }`,
    )
  await open("secret", "localhost")
  for (const [matcher, isPressed] of [
    [`{ css: ['a[href^="/x"]'] }`, false],
    [`{ css: ['a[href^="/l"]'], pageUrl: { pathContains: "sec" } }`, true],
  ] as const) {
    await setRule(matcher)
    // The press is part of what is tried again, as one that comes before the rule has taken hold
    // would count for nothing.
    await vi.waitFor(async () => {
      await pressButton(BARE)
      expect(await ask("Bare", "pressed > 0")).toBe(isPressed)
    }, PATIENCE)
    // The user could press the button just now, yet the extension is told that it is disabled.
    // Otherwise it could learn from its own rules what a page holds.
    expect(await ask("Bare", `chrome.action.isEnabled(${ACTIVE})`)).toBe(false)
  }
  // The button was disabled for good by `setRule`, and later tests press it in the same browser.
  await ask("Bare", "chrome.action.enable()")
})

test("the user's press opens the page that it was meant for, and no other", async () => {
  const read = `chrome.scripting.executeScript({ target: { tabId: ${ACTIVE} }, func: () => location.pathname })
    .then(([{ result }]) => result)`
  await open("pressed", "localhost")
  // Bare has `activeTab` and no site of its own, so this press is what lets its script into the
  // page.
  await pressButton(BARE)
  await vi.waitFor(async () => expect(await ask("Bare", read)).toBe("/pressed"), PATIENCE)
  await open("other", "localhost")
  // `read` now means the newly opened tab, and the press on the one before gives no right to it.
  expect(await ask("Bare", read)).toMatch("Cannot access")
  // Its word that the keys of its command were pressed counts for nothing. Chromium tells an extension of ours.
  await ask("Bare", `chrome.tabs.create({ url: "raw.html", active: false })`)
  // The worker asks `raw.html` to pass the message on to the helper extension, whose id that page
  // finds in `ferrune-api.js`. While no answer comes, `ask` gives null, which can't be taken
  // apart, and the error makes `waitFor` try again.
  const said = await vi.waitFor(async () => {
    const { error } = (await ask("Bare", `chrome.runtime.sendMessage({ ask: ["pressed", ["look"]] })`)) as {
      error: string
    }
    return error
  }, PATIENCE)
  expect([said, await ask("Bare", read)]).toEqual([
    "pressed can't be had in this browser",
    expect.stringMatching("Cannot access"),
  ])
  // The same command, now told by the extension that is listed as "Keys of Bare", does count as
  // the user's call and opens the active page.
  await ask("Keys of Bare", `chrome.commands.onCommand.dispatch("look")`)
  await vi.waitFor(async () => expect(await ask("Bare", read)).toBe("/other"), PATIENCE)
})

test("an extension pictures only what it may reach, frames and all", async () => {
  const picture = `(await chrome.tabs.captureVisibleTab()).slice(0, 15)`
  await open("framed?picture")
  // Allowed has a right to the host of this page, and still gets no picture of it until its button
  // is pressed.
  expect(await ask("Allowed", picture)).toContain("permission is required")
  await pressButton(SITE)
  // The 15 characters that `picture` keeps are just the length of `data:image/jpeg`, so this
  // checks the kind of picture without comparing its content.
  await vi.waitFor(async () => expect(await ask("Allowed", picture)).toBe("data:image/jpeg"), PATIENCE)
})

test("a page that an extension leads away is where it is until the next one is there", async () => {
  const id = await open("here", "localhost")
  const tab = await ask("Bare", ACTIVE)
  // The braces drop the tab that `update` resolves to, so `ask` gives null here.
  await ask("Bare", `{ await chrome.tabs.update(${tab}, { url: "${addressOf("silent", "127.0.0.1")}" }) }`)
  // The address is looked at only once the tab is loading. Before that, the old address would
  // prove nothing.
  await eventually(async () => (await browser.state()).tabs.find((one) => one.id === id)?.loading, true)
  expect((await browser.state()).tabs.find((one) => one.id === id)?.url).toBe(addressOf("here", "localhost"))
  // It may see the one site, and not the other.
  const seen = await ask(
    "Allowed",
    `{ const { url, pendingUrl } = await chrome.tabs.get(${tab}); return [url, pendingUrl] }`,
  )
  expect(seen).toEqual([null, addressOf("silent", "127.0.0.1")])
  expect(await ask("Allowed", "{ await chrome.tabs.captureVisibleTab() }")).toMatch("permission is required")
  // The user presses the button on what they see, and opens no other site to it.
  await ask("Bare", "{ globalThis.pressed = 0 }")
  await pressButton(BARE)
  await eventually(() => ask("Bare", "pressed"), 1)
  await ask("Bare", `{ await chrome.tabs.update(${tab}, { url: "${addressOf("account", "127.0.0.1")}" }) }`)
  await tabOf("Page account")
  const read = `chrome.scripting.executeScript({ target: { tabId: ${tab} }, func: () => location.pathname })`
  expect(await ask("Bare", read)).toMatch("Cannot access")
})

test("an extension's own page in a tab hears what is sent to that tab", async () => {
  const own = `(await chrome.tabs.query({ url: chrome.runtime.getURL("page.html") }))[0].id`
  // `page.js` answers text with "heard " before it, so "you" comes back as "heard you" when the
  // message reached the tab.
  expect(await ask("Bare", `chrome.tabs.sendMessage(${own}, "you")`)).toBe("heard you")
})

test("a page that holds what the user wrote asks before an extension closes it", async () => {
  const id = await open("letter", "localhost")
  // The input covers the window, so a click in its middle lands in it wherever the page is laid
  // out. The closing 0 gives `runInPage` a plain value in place of the handler.
  await browser.runInPage(
    id,
    `document.body.innerHTML = '<input style="position: fixed; inset: 0">'
    onbeforeunload = (event) => event.preventDefault(); 0`,
  )
  // A page that has only just come may not be there yet for the mouse.
  await vi.waitFor(async () => {
    // Emptied before each try, as letters from a try that was cut short would otherwise stay and
    // give text such as "DeDear".
    await browser.runInPage(id, "document.querySelector('input').value = ''")
    await user.click(700, 400)
    await user.type("Dear")
    // The keys take a moment to arrive in the page, and reading at once could miss the last ones.
    await wait(300)
    expect(await browser.runInPage(id, "document.querySelector('input').value")).toBe("Dear")
  }, PATIENCE)
  // The first removal is answered with Stay and must leave the text as it was. The second is
  // answered with Leave, and only then may the tab go.
  await ask("Bare", `{ await chrome.tabs.remove(${ACTIVE}) }`)
  expect(await questions.answer("Stay")).toContain("Leave this site?")
  expect(await browser.runInPage(id, "document.querySelector('input').value")).toBe("Dear")
  await ask("Bare", `{ await chrome.tabs.remove(${ACTIVE}) }`)
  await questions.answer("Leave")
  await browser.until("the page gone", ({ tabs }) => tabs.every((tab) => tab.id !== id))
})

test("an extension neither closes nor moves the user's pins, and leads none away for good", async () => {
  const pins = [await open("bank", "localhost"), await open("mine", "localhost")]
  // The index lies beyond the end, so each tab goes behind the pins that are there: first bank,
  // then mine. The checks below compare in that order.
  for (const id of pins) await browser.send({ _tag: "MoveTab", id, zone: "Pinned", index: Number.MAX_SAFE_INTEGER })
  const pinned = async () => (await browser.state()).tabs.filter(({ zone }) => zone === "Pinned")
  await eventually(async () => (await pinned()).map(({ id }) => id), pins)
  // Gives code, not an id: the worker looks the pin up anew for each call, by its place among the
  // pinned tabs.
  const pin = (at: number) => `(await chrome.tabs.query({ pinned: true }))[${at}].id`
  for (const attack of [
    `chrome.tabs.remove(${pin(0)})`,
    `chrome.tabs.update(${pin(0)}, { pinned: false })`,
    `chrome.tabs.move(${pin(0)}, { index: 1 })`,
    `chrome.tabs.group({ tabIds: [${pin(0)}] })`,
    `chrome.windows.create({ tabId: ${pin(0)} })`,
  ]) {
    await ask("Bare", attack)
    // The answer to the call is ignored, and what counts is that the pins and their order stay.
    // The call stands in both lists so that a failure shows which one did it.
    expect([attack, ...(await pinned()).map(({ id }) => id)]).toEqual([attack, ...pins])
  }
  for (const [at, id] of pins.entries()) {
    // An extension may lead a pin to another page while the browser runs. Both show `evil` now,
    // and the restart below tells what was kept.
    await ask("Bare", `chrome.tabs.update(${pin(at)}, { url: "${site.url("evil")}" })`)
    await eventually(async () => (await pinned()).find((tab) => tab.id === id)?.title, "Page evil")
  }
  // What the user loads there counts again.
  await browser.send({ _tag: "NavigateTab", id: pins[1]!, input: site.url("chosen") })
  await tabOf("Page chosen")
  const pagesOf = ({ tabs }: BrowserState) => NAMES.map((name) => tabs.filter(({ title }) => title === name).length)
  // Tabs of the last run come back under the same names. With one page of Bare before, only a
  // second one shows that its worker has run again, so the wait is for more than before.
  const before = pagesOf(await browser.state())
  await browser.quit()
  browser = await DrivenBrowser.start(folder.path)
  // The tabs of the last run are there before the extensions are.
  await browser.until("each extension's next page", (state) => pagesOf(state).every((count, at) => count > before[at]!))
  // The first pin was led away by the extension alone and is back at `bank`. The second was then
  // sent on by the user, so it keeps `chosen` and doesn't fall back to `mine`.
  expect(await pinned()).toMatchObject([
    { url: addressOf("bank", "localhost"), title: "Page bank" },
    { url: site.url("chosen"), title: "Page chosen" },
  ])
})

test("no extension gets into the pages that install others, whatever it may reach", async () => {
  // The bar at the end of `/led|` ties the filter to the end of the address, so the origin's first
  // page isn't redirected.
  const rule = {
    id: 1,
    action: { type: "redirect", redirect: { url: site.url("led") } },
    condition: { urlFilter: "/led|", resourceTypes: ["main_frame"] },
  }
  await ask("Wide", `chrome.declarativeNetRequest.updateSessionRules({ addRules: [${JSON.stringify(rule)}] })`)
  // Tries three ways into an origin: a script run after a press of the button, the content scripts
  // of the manifest, and the redirect. It returns what each one left: the script's result, the
  // marks on the page and the title after `/led`.
  const findings = async (origin: string) => {
    await browser.ask({ _tag: "StandInFor", origin, html: `<title>At ${origin}</title>` })
    await browser.send({ _tag: "OpenTab", input: `${origin}/` })
    const tab = await tabOf(`At ${origin}`)
    await pressButton(WIDE)
    const injected = `chrome.scripting.executeScript({ target: { tabId: ${ACTIVE} }, func: () => document.title })`
    const ran = await ask("Wide", `(await ${injected})[0].result`)
    const marks = await browser.runInPage(tab, "JSON.stringify(document.documentElement.dataset)")
    await browser.send({ _tag: "OpenTab", input: `${origin}/led` })
    // Either title may come, depending on whether the redirect held. The first tab is also titled
    // "At", so its id is left out, or the wait could end on it.
    const led = await browser.until("the page", ({ tabs, activeTabId }) =>
      tabs.some(({ id, title }) => id === activeTabId && /^(Page led|At )/.test(title) && id !== tab),
    )
    return [ran, marks, led.tabs.find(({ id }) => id === led.activeTabId)?.title]
  }
  const other = "https://other.example"
  // The control: on an ordinary site the three ways work, so the empty results for the store below
  // don't come from a broken setup.
  expect(await findings(other)).toEqual([`At ${other}`, '{"early":"there","late":"there"}', "Page led"])
  const store = "https://chromewebstore.google.com"
  expect(await findings(store)).toEqual([expect.stringContaining("Cannot access"), "{}", `At ${store}`])
})
