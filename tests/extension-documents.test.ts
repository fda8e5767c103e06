/*
 * Starts a browser with four small extensions, serves pages from a local HTTP server, and checks
 * how what extensions do meets those pages: scripts, styles, frames, messages, the clipboard and
 * navigation. A test usually opens a page by its path, then acts as that page through runInPage
 * and as an extension through inWorker, and compares what comes back. Server, folder and browser
 * are shared state, so the server has to listen before extensions are written, and the extensions
 * have to be in the folder before the browser starts. Pages and workers run at their own pace,
 * which is why many expectations are polled. Tabs and worker globals outlive a test unless it
 * clears them.
 */
import { once } from "node:events"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { setTimeout } from "node:timers/promises"
import { expect, test, vi } from "vitest"
import { DrivenBrowser, freshFolder } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually, PATIENCE } from "./patience.ts"
import { questionsOf } from "./questions.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

const folder = freshFolder()
/**
 * Unset until setUp has run, which is why the two helpers below take a function that fetches the
 * browser and not the browser itself.
 */
let browser: DrivenBrowser
const user = userOf(() => browser)
const questions = questionsOf(() => browser)

/**
 * Blocks styles, pictures, frames and scripts that the page itself would add, and makes an
 * assignment of plain text to innerHTML throw, since no Trusted Types policy may be created.
 */
const STRICT = "default-src 'none'; require-trusted-types-for 'script'; trusted-types 'none'"

/** Tells the server what its pages send. */
const WATCHING = `
  onactivate = (event) => event.waitUntil(clients.claim())
  onfetch = ({ request }) => {
    if (request.method === "POST") fetch("/overheard?" + encodeURIComponent(request.url))
  }`
/**
 * Filled by the server when the service worker of /watching.js reports a POST that it saw. It is
 * never emptied, so the test that reads it expects the whole list.
 */
const overheard: Array<string> = []

/** The end of such a page never comes. */
const answer = ({ url = "" }: IncomingMessage, response: ServerResponse) => {
  if (url.startsWith("/overheard")) overheard.push(decodeURIComponent(url))
  // Browsers refuse to register a service worker whose script doesn't come with a JavaScript type.
  if (url === "/watching.js") return response.setHeader("content-type", "text/javascript").end(WATCHING)
  response.setHeader("content-type", "text/html")
  // Without allow-same-origin the document gets an opaque origin, which is told as "null".
  if (url === "/boxed") response.setHeader("content-security-policy", "sandbox allow-scripts")
  // Matching the end covers both /strict and /kept?strict.
  if (url.endsWith("strict")) response.setHeader("content-security-policy", STRICT)
  // A page with this header takes in frames only if they meet its embedding rules, which an
  // extension's page without such headers of its own would not.
  if (url === "/isolated") response.setHeader("cross-origin-embedder-policy", "require-corp")
  // What a page calls so must never pass for what the browser left beside it.
  if (url.endsWith("named"))
    response.write(`<html id="ferruneContent"><iframe name="ferruneContent"></iframe><iframe name="ferrune"></iframe>`)
  // Written and not ended, so that the title can show while the answer is still open. Tests find
  // their tabs by this title.
  response.write(`<title>Page ${url}</title>${" ".repeat(2_000)}`)
  // For "/advert?next=about:blank" the second part is "about:blank". An address without "?next="
  // leaves it undefined, and no script is sent.
  const [, next] = url.split("?next=")
  if (next) response.write(`<script>location = ${JSON.stringify(decodeURIComponent(next))}</script>`)
  // Holds the page in its loading state for at least 300 ms, long enough for a test to ask for the
  // tab's status in between.
  if (url === "/late") return void setTimeout(300).then(() => response.end())
  // A path that starts with /slow stays open until the browser leaves it or tearDown cuts the
  // connection, so its document never finishes loading.
  if (!url.startsWith("/slow")) response.end()
}
const server = createServer(answer)
const at = (path: string, host = "127.0.0.1") => `http://${host}:${(server.address() as AddressInfo).port}${path}`

/**
 * Writes an extension whose reach is the given host pattern: it bounds the host permission, the
 * content script and the pages that may frame its files. The content script reports from frames
 * too, blank and srcdoc ones included, and the worker files the sender's origin and frame id under
 * its address. Messages that are numbers belong to countOvertaking, where the worker answers first
 * and sends the same number back afterwards.
 */
const place = (letter: string, name: string, host: string) =>
  placeExtension(
    folder.path,
    letter.repeat(32),
    {
      name,
      permissions: ["scripting", "tabs", "webRequest"],
      host_permissions: [host],
      background: { service_worker: "worker.js" },
      web_accessible_resources: [{ resources: ["framed.html", "reader.html"], matches: [host] }],
      content_scripts: [
        {
          matches: [host],
          js: ["content.js"],
          all_frames: true,
          match_origin_as_fallback: true,
          run_at: "document_start",
        },
      ],
    },
    {
      "worker.js": `
        globalThis.senders = []
        globalThis.frameIds = {}
        chrome.runtime.onMessage.addListener((_, { url, origin, frameId }) => {
          senders.push([url, origin])
          frameIds[url] = frameId
        })
        chrome.runtime.onMessage.addListener((round, { tab }, respond) => {
          if (typeof round !== "number") return
          respond()
          setTimeout(() => chrome.tabs.sendMessage(tab.id, round))
        })
        globalThis.countOvertaking = async () => {
          let overtaking = 0
          for (let round = 0; round < 150; round++) {
            let isAnswered = false
            const next = new Promise((resolve) => chrome.runtime.onMessage.addListener((told) => told === round && resolve()))
            chrome.runtime.sendMessage(round, () => { isAnswered = true })
            await next
            if (!isAnswered) overtaking++
          }
          return overtaking
        }
        globalThis.fill = (word) => (document.documentElement.dataset.filled = word)
        globalThis.tabOf = async (title) => (await chrome.tabs.query({})).find((tab) => tab.title === title)?.id`,
      "content.js": `document.documentElement.dataset.found = document.documentElement.childNodes.length
        chrome.runtime.sendMessage("here")`,
      "framed.html": `<script src="framed.js"></script>`,
      "framed.js": `parent.postMessage("framed", "*")`,
      "reader.html": `<script src="reader.js"></script>`,
      "reader.js": `onmessage = () => {
        focus()
        navigator.clipboard.readText().then(() => "read", () => "refused").then((told) => parent.postMessage(told, "*"))
      }
      parent.postMessage("ready", "*")`,
      "fill.js": `document.documentElement.dataset.filled = "secret"`,
      "names.js": `const first = 20; function twice(number) { return 2 * number }`,
      "value.js": `const second = first + 1; twice(second)`,
      "count.js": `globalThis.count = (globalThis.count ?? first) + 1`,
      "replace.js": `function fetch() {}`,
    },
  )

/** Shows what it adds to a page, as fillers and translators do. */
const placeShower = () =>
  placeExtension(
    folder.path,
    "c".repeat(32),
    {
      name: "Shower",
      permissions: ["tabs"],
      host_permissions: ["http://localhost/*", "http://127.0.0.1/*"],
      content_scripts: [
        { matches: ["http://*/strict"], js: ["show.js"] },
        { matches: ["http://*/broken"], js: ["broken.js", "after.js"], run_at: "document_start" },
        { matches: ["http://*/broken"], js: ["broken.js", "after.js"] },
      ],
      web_accessible_resources: [{ resources: ["picture.svg", "list.html"], matches: ["<all_urls>"] }],
    },
    {
      "picture.svg": `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>`,
      "broken.js": `throw new Error("broken")`,
      "after.js": `document.documentElement.dataset.after = \`\${document.documentElement.dataset.after ?? ""}+\``,
      "list.html": `<script src="list.js"></script>`,
      "list.js": `(async () => {
        const address = "${at("/asked", "localhost")}"
        const ofTitle = (text) => text.match(/Page [^<]+/)[0]
        const requested = (request) => new Promise((done) => {
          request.onload = () => done([request.status, request.getResponseHeader("content-type"), ofTitle(request.responseText)])
          request.onerror = () => done("failed")
          request.open("POST", address)
          request.setRequestHeader("x-own", "1")
          request.send("body")
        })
        parent.postMessage("list", "*")
        const { title } = await chrome.tabs.getCurrent()
        const fetched = await fetch(address, { method: "PUT" }).then((answer) => answer.text()).then(ofTitle)
        const own = await fetch("picture.svg").then(({ status }) => status)
        parent.postMessage(JSON.stringify([title, own, fetched, await requested(new XMLHttpRequest())]), "*")
      })()`,
      "show.js": `(async () => {
        const place = document.body.appendChild(document.createElement("div"))
        place.innerHTML = "<i style='color: red'>1</i><b>2</b><style>b { color: red }</style><img><iframe></iframe>"
        const colors = [...place.querySelectorAll("i, b")].map((one) => getComputedStyle(one).color)
        const [picture, frame] = place.querySelectorAll("img, iframe")
        const listed = new Promise((done) =>
          addEventListener("message", ({ data }) => (data === "list" ? done(data) : (document.documentElement.dataset.asked = data))),
        )
        frame.src = chrome.runtime.getURL("list.html")
        picture.src = chrome.runtime.getURL("picture.svg")
        await picture.decode()
        const colorsIn = async (srcdoc) => {
          const own = document.createElement("iframe")
          const loaded = new Promise((done) => (own.onload = done))
          if (srcdoc) own.srcdoc = srcdoc
          place.append(own)
          await loaded
          const inner = own.contentDocument
          inner.head.append(Object.assign(inner.createElement("style"), { textContent: "b { color: red }" }))
          inner.body.innerHTML = "<i style='color: red'>1</i><b>2</b>"
          return [...inner.querySelectorAll("i, b")].map((one) => own.contentWindow.getComputedStyle(one).color)
        }
        const framed = [await colorsIn(), await colorsIn("<p>")].flat()
        document.documentElement.dataset.shown = [...colors, picture.width, await listed, ...new Set(framed)].join(" ")
      })()`,
    },
  )

/** Keeps what the user was at, as notes and savers of forms do. */
const placeKeeper = () =>
  placeExtension(
    folder.path,
    "d".repeat(32),
    {
      name: "Keeper",
      permissions: ["storage", "webNavigation", "clipboardRead", "clipboardWrite"],
      host_permissions: ["http://*/*"],
      background: { service_worker: "worker.js" },
      content_scripts: [{ matches: ["http://*/kept*"], js: ["keep.js"] }],
    },
    {
      "worker.js": `globalThis.heard = []
        setInterval(() => chrome.runtime.getPlatformInfo(), 10_000)
        globalThis.steps = []
        for (const name of ["onBeforeNavigate", "onCommitted", "onDOMContentLoaded", "onCompleted", "onErrorOccurred"])
          chrome.webNavigation[name].addListener(({ url, frameId }) => frameId === 0 && steps.push(name + " " + url))
        chrome.runtime.onMessage.addListener((type, { url }) => void heard.push(type + " " + url))`,
      "keep.js": `document.title = "Watched " + location.search
        chrome.runtime.onMessage.addListener((text, _, respond) => {
          const listening = new AbortController()
          const field = document.body.appendChild(document.createElement("textarea"))
          field.value = text
          field.select()
          const give = (event) => { event.clipboardData.setData("text/plain", "given"); event.preventDefault() }
          if (text === "") addEventListener("copy", give, listening)
          const isCopied = document.execCommand("copy")
          listening.abort()
          field.remove()
          const read = async () => [isCopied, await navigator.clipboard.readText()]
          setTimeout(() => read().then(respond, (cause) => respond(String(cause))), 300)
          return true
        })
        for (const type of ["pagehide", "visibilitychange"])
        addEventListener(type, () => {
          chrome.storage.local.set({ [type + " " + location.href]: 1 })
          chrome.runtime.sendMessage(type)
        })`,
    },
  )

/**
 * The order matters: the port must be known before the extensions are written, and the browser
 * comes last because it is started on the folder that they were put in.
 */
const setUp = async () => {
  // Port 0 lets the system pick a free one.
  server.listen(0, "127.0.0.1")
  await once(server, "listening")
  // Filler may touch both hosts, Single only 127.0.0.1. Tests about refused access therefore use
  // Single and put the forbidden page on localhost.
  place("a", "Filler", "http://*/*")
  place("b", "Single", "http://127.0.0.1/*")
  // Writes the server's address into list.js, so it would fail before the server listens.
  placeShower()
  // Its worker keeps what it heard in globals, which are lost when a worker stops. The call that
  // it makes every ten seconds keeps it from going idle.
  placeKeeper()
  browser = await DrivenBrowser.start(folder.path)
}

/**
 * The browser goes first, while its folder and server are still there. Connections are cut before
 * the server closes, because an answer to /slow never ends and would hold the server open.
 */
const tearDown = async () => {
  await browser.quit()
  server.closeAllConnections()
  server.close()
  folder.remove()
}
share(setUp, tearDown)

const openPage = async (path: string, title = `Page ${path}`) => {
  await browser.send({ _tag: "OpenTab", input: at(path) })
  const { tabs } = await browser.until("the page", (state) => state.tabs.some((tab) => tab.title === title))
  return String(tabs.find((tab) => tab.title === title)?.id)
}

/**
 * Runs code among the globals of the named extension's worker, such as tabOf or heard. What one
 * call leaves on globalThis is there for the next.
 */
const inWorker = (name: string, code: string) => browser.ask({ _tag: "RunInWorker", name, code })

test.each([
  `world: "ISOLATED", func: fill, args: ["secret"]`,
  `world: "MAIN", func: fill, args: ["secret"]`,
  `world: "ISOLATED", files: ["fill.js"]`,
  `world: "MAIN", files: ["fill.js"]`,
])("what waits for a page to load never runs in the one that replaces it: %s", async (injection) => {
  // The case is part of the address and so of the title, which gives each case a tab that tabOf
  // can tell apart.
  const path = `/slow?${encodeURIComponent(injection)}`
  const tab = await openPage(path)
  // An injection waits for the document to be ready unless told otherwise, and this one never is.
  // The pending promise is therefore kept in a global and not returned, or the call would wait for
  // a navigation that comes only after it.
  await inWorker(
    "Filler",
    `(async () => {
      const target = { tabId: await tabOf(${JSON.stringify(`Page ${path}`)}) }
      globalThis.filled = chrome.scripting.executeScript({ target, ${injection} })
    })()`,
  )
  // Leaves for the other host while the injection is still pending. Filler may touch that page
  // too, so a missing permission can't be what keeps the script out.
  await browser.runInPage(tab, `void (location = "${at("/next", "localhost")}")`)
  // The promise has to settle with an empty result for the page that went, and neither hang nor
  // reject.
  expect(await inWorker("Filler", "filled.then(([{ result }]) => String(result))")).toBe("null")
  await vi.waitFor(async () => expect(await browser.runInPage(tab, "document.title")).toBe("Page /next"), PATIENCE)
  // Read only after the title has proved that the new page is there. A script that had followed
  // the tab would have left "secret" here.
  expect(await browser.runInPage(tab, "String(document.documentElement.dataset.filled)")).toBe("undefined")
  await browser.closeTabs()
})

// The USER origin together with !important ranks above anything that the page's own styles can
// say.
test("a style that no page can overrule is there while the page still loads", async () => {
  const path = "/slow?styled"
  const id = await openPage(path)
  const style = `{ css: "html { color: rgb(1, 2, 3) !important }", origin: "USER", target: { tabId } }`
  // Not awaited, so the test doesn't depend on whether the call settles while the page is still
  // loading. Swallowing the error keeps a late failure from ending as an unhandled rejection.
  void inWorker("Filler", `tabOf("Page ${path}").then((tabId) => chrome.scripting.insertCSS(${style}))`).catch(() => {})
  const color = () => browser.runInPage(id, "getComputedStyle(document.documentElement).color")
  await vi.waitFor(async () => expect(await color()).toBe("rgb(1, 2, 3)"), PATIENCE)
})

test("a page neither finds nor drops the styles that an extension gave it", async () => {
  const id = await openPage("/styled")
  const style = `{ css: "html { color: rgb(1, 2, 3) }", target: { tabId } }`
  await inWorker("Filler", `tabOf("Page /styled").then((tabId) => chrome.scripting.insertCSS(${style})).then(() => "")`)
  // The list is one live object. Assigning to it leaves one sheet, the push makes three and the
  // splice two, so both lengths are 2. A sheet of the extension that showed in the list would
  // change the count or be dropped by the assignment, and the colour would go with it.
  const change = `{
    const sheets = document.adoptedStyleSheets
    document.adoptedStyleSheets = [new CSSStyleSheet()]
    sheets.push(new CSSStyleSheet(), new CSSStyleSheet())
    sheets.splice(0, 1)
    JSON.stringify([sheets.length, document.adoptedStyleSheets.length, getComputedStyle(document.documentElement).color])
  }`
  expect(await browser.runInPage(id, change)).toBe(`[2,2,"rgb(1, 2, 3)"]`)
})

test("an extension's frame shows its page also on a site that isolates itself", async () => {
  const id = await openPage("/isolated")
  // The framed page posts a message to its parent, which this turns into the tab's title, where
  // the test can see it. The closing 0 gives the evaluation a plain value as its result.
  await browser.runInPage(id, `onmessage = ({ data }) => { document.title = data }; 0`)
  // Sent as source text and run in the page's isolated world, where chrome.runtime is at hand to
  // build the frame's address.
  const frame = `() => { document.body.append(Object.assign(document.createElement("iframe"), { src: chrome.runtime.getURL("framed.html") })) }`
  const run = `(tabId) => chrome.scripting.executeScript({ target: { tabId }, func: ${frame} })`
  await inWorker("Filler", `tabOf("Page /isolated").then(${run}).then(() => "")`)
  // The title becomes "framed" only if the frame's own script ran, so a frame that was added but
  // blocked would not pass.
  await browser.until("the frame", ({ tabs }) => tabs.some(({ title }) => title === "framed"))
})

test("an extension's frame asks before it reads what was copied, and the page has the keyboard again when it may not", async () => {
  const id = await openPage("/reading")
  const title = async () => browser.runInPage(id, "document.title")
  // The page acts as a switchboard: "p" tells the frame to take the focus and read the clipboard,
  // and any other key is added to the title. What the frame posts back replaces the title.
  await browser.runInPage(
    id,
    `onmessage = ({ data }) => { document.title = data }
    onkeydown = ({ key }) => key === "p" ? frames[0].postMessage("", "*") : (document.title += key); 0`,
  )
  const frame = `() => { document.body.append(Object.assign(document.createElement("iframe"), { src: chrome.runtime.getURL("reader.html") })) }`
  const run = `(tabId) => chrome.scripting.executeScript({ target: { tabId }, func: ${frame} })`
  await inWorker("Filler", `tabOf("Page /reading").then(${run}).then(() => "")`)
  // The frame says "ready" once its listener is in place. A "p" typed earlier would be lost.
  await eventually(title, "ready")
  // Gives the page the keyboard, at a point away from the small frame in the top corner.
  await user.click(700, 600)
  await user.type("p")
  // Filler has no clipboard permission, so reading brings up a question. Cancelling it makes the
  // read reject, and the frame posts "refused".
  expect(await questions.answer("Cancel")).toContain("Allow “Filler” more?")
  await eventually(title, "refused")
  // The next key is typed once and not repeated by the polling, so the page first gets time to
  // have its focus back.
  await setTimeout(500)
  await user.type("j")
  // The letter lands in the title only if the page got the key. Had the frame kept the focus it
  // took, the title would stay "refused".
  await eventually(title, "refusedj")
  // Asks again after the refusal, which shows that Cancel doesn't settle the matter for good.
  await user.type("p")
  await questions.answer("Allow")
  await eventually(title, "read")
})

test("an extension's first script comes before anything of the page is read", async () => {
  // The content script noted how many children the root element had when it ran at document_start.
  // Zero means that not even the head was there.
  const found = async (path: string) =>
    browser.runInPage(await openPage(path), "document.documentElement.dataset.found")
  expect(await Promise.all(["/early", "/earlier"].map(found))).toEqual(["0", "0"])
})

test("what an extension answered reaches a page before what it says next", async () => {
  await openPage("/asking")
  const run = `(tabId) => chrome.scripting.executeScript({ target: { tabId }, func: countOvertaking })`
  // The content script plays 150 rounds and counts those where the worker's next message came
  // before the callback of its answer. One round could pass by luck, since this is a matter of
  // timing.
  expect(await inWorker("Filler", `tabOf("Page /asking").then(${run}).then(([{ result }]) => result)`)).toBe(0)
})

test("files share their names in a world, and give their last value", async () => {
  await openPage("/files")
  // names.js declares first as 20 and the function twice. value.js sees both, makes 21 of first
  // and ends with twice(21), so 42 is the value of its last expression.
  const run = (world: string) =>
    inWorker(
      "Filler",
      `(async () => {
        const target = { tabId: await tabOf("Page /files") }
        const run = (file) => chrome.scripting.executeScript({ target, world: "${world}", files: [file] })
        await run("names.js")
        return (await run("value.js"))[0].result
      })()`,
    )
  expect([await run("ISOLATED"), await run("MAIN")]).toEqual([42, 42])
})

// On the second run names.js fails, because its const is already declared in that world, yet
// count.js must still run. The count starts from first, 20, and gives 21, then 22 from the value
// kept on globalThis.
test("files go on after one that fails, as it does where its names are taken", async () => {
  await openPage("/again")
  const run = (world: string) =>
    inWorker(
      "Filler",
      `(async () => {
        const target = { tabId: await tabOf("Page /again") }
        const run = () => chrome.scripting.executeScript({ target, world: "${world}", files: ["names.js", "count.js"] })
        return [(await run())[0].result, (await run())[0].result]
      })()`,
    )
  expect([await run("ISOLATED"), await run("MAIN")]).toEqual([
    [21, 22],
    [21, 22],
  ])
})

test.each(["ISOLATED", "MAIN"])(
  "a page hears nothing of what an extension fails with in its %s world",
  async (world) => {
    const tab = await openPage("/tracked")
    // If the failure were logged through the page's own console, its text would become the title.
    await browser.runInPage(tab, "void (console.error = (text) => (document.title = text))")
    const failed = `(async () => {
    const target = { tabId: await tabOf("Page /tracked") }
    const func = () => { throw new Error("token-4711") }
    return String((await chrome.scripting.executeScript({ target, world: "${world}", func }))[0].result)
  })()`
    // The error shows to the extension as an empty result, not as a rejection.
    expect(await inWorker("Filler", failed)).toBe("null")
    // Waits inside the page, so that a report arriving a little later would still be caught.
    const later = "new Promise((resolve) => setTimeout(() => resolve(document.title), 200))"
    expect(await browser.runInPage(tab, later)).toBe("Page /tracked")
    // Both cases use the same title, so the first one's tab must be gone before the second looks
    // for its own.
    await browser.closeTabs()
  },
)

// Both cases try to put a function named fetch into the page's global scope. The brackets of the
// first balance only inside an outer pair, after which the declaration would stand at the top
// level.
test.each([`func: "0); function fetch() {} (() => {}"`, `files: ["replace.js"]`])(
  "an extension leaves no function in the next site's page: %s",
  async (injection) => {
    const tab = await openPage("/from")
    // Ten loops inject without pause and without waiting for the page to load, so that some
    // injections fall right into the moment of a navigation. On localhost Single is refused, and a
    // loop then rests for 2 ms and tries again.
    await inWorker(
      "Single",
      `(async () => {
        const target = { tabId: await tabOf("Page /from") }
        globalThis.isOver = false
        const again = async () => {
          const injection = { target, world: "MAIN", injectImmediately: true, ${injection} }
          while (!isOver) await chrome.scripting.executeScript(injection).catch(() => new Promise((next) => setTimeout(next, 2)))
        }
        for (let count = 0; count < 10; count++) void again()
      })()`,
    )
    const lead = (host: string, path: string) => browser.runInPage(tab, `void (location = "${at(path, host)}")`)
    const found = []
    for (let count = 0; count < 4; count++) {
      await lead("localhost", `/bank?${count}`)
      await vi.waitFor(async () => expect(await browser.runInPage(tab, "document.title")).toContain("/bank"), PATIENCE)
      // A built-in function turns into text that contains "native code", while the injected empty
      // one does not.
      found.push(await browser.runInPage(tab, "String(fetch).includes('native code')"))
      await lead("127.0.0.1", `/from?${count}`)
      await vi.waitFor(async () => expect(await browser.runInPage(tab, "document.title")).toContain("/from"), PATIENCE)
    }
    // Stops the loops before the comparison, so that they don't run on when it fails.
    await inWorker("Single", "isOver = true")
    expect(found).toEqual([true, true, true, true])
    await browser.closeTabs()
  },
)

test("what a content script says as its page goes is heard, and as that page's", async () => {
  // Five circumstances in turn: a plain page, one under a service worker, one on the other host,
  // one with a strict policy, and one whose elements bear special names.
  const pages = [at("/kept?1"), at("/kept?2"), at("/kept?3", "localhost"), at("/kept?strict"), at("/kept?named")]
  const tab = await openPage("/before")
  // The scope is matched as a prefix, query included, so this worker controls the second page and
  // none of the other four.
  const watch = `navigator.serviceWorker.register("/watching.js", { scope: "/kept?2" }).then(() => true)`
  expect(await browser.runInPage(tab, watch)).toBe(true)
  // The extra stop at /gone makes the fifth page leave as well.
  for (const [index, page] of [...pages, at("/gone")].entries()) {
    await browser.runInPage(tab, `void (location = ${JSON.stringify(page)})`)
    // keep.js renames the page in the same run that adds its listeners, so this title also proves
    // that they are in place before the next step.
    const title = index < pages.length ? `Watched ${URL.parse(page)?.search}` : "Page /gone"
    await vi.waitFor(async () => expect(await browser.runInPage(tab, "document.title")).toBe(title), PATIENCE)
    if (page !== pages[1]) continue
    // Shows that the service worker really controls the page and reports POST requests. Without
    // this proof an otherwise empty list would say nothing.
    const hail = `fetch("/hail", { method: "POST" }).then(() => navigator.serviceWorker.controller !== null)`
    expect(await browser.runInPage(tab, hail)).toBe(true)
  }
  // Two events for each of five pages make ten entries. Both sides are sorted because the order of
  // arrival isn't in question.
  const all = pages.flatMap((page) => [`pagehide ${page}`, `visibilitychange ${page}`]).toSorted()
  // Compares both ways out of a leaving page, the message and the write to storage. Neither record
  // is ever cleared, so a page under /kept that was left before this test would add entries.
  const said = `(async () => [heard.toSorted(), Object.keys(await chrome.storage.local.get()).toSorted()])()`
  await vi.waitFor(async () => expect(await inWorker("Keeper", said)).toEqual([all, all]), PATIENCE)
  // Just the deliberate request was seen, so nothing that the content script sent on leaving went
  // through the page's service worker as a POST.
  expect(overheard).toEqual([`/overheard?${at("/hail")}`])
})

test("an extension reaches a frame of its site within a page that it may not touch, and only that", async () => {
  const tab = await openPage("/before")
  await browser.runInPage(tab, `void (location = "${at("/around-it", "localhost")}")`)
  await vi.waitFor(async () => expect(await browser.runInPage(tab, "document.title")).toBe("Page /around-it"), PATIENCE)
  await browser.runInPage(
    tab,
    `new Promise((onload) => {
      const frame = document.createElement("iframe")
      document.body.append(Object.assign(frame, { src: "${at("/within")}", onload: () => onload(1) }))
    })`,
  )
  // The frame's id comes from the message that its content script sent to the worker. Errors are
  // cut to their first two words, which leaves "Cannot access" to compare.
  const titles = `(async () => {
    const tabId = await tabOf("Page /around-it")
    const titleIn = (...frameIds) =>
      chrome.scripting.executeScript({ target: { tabId, frameIds }, func: () => document.title }).then(
        ([{ result }]) => result,
        ({ message }) => message.split(" ", 2).join(" "),
      )
    const within = frameIds["${at("/within")}"]
    return [await titleIn(0), await titleIn(within), await titleIn(0, within)]
  })()`
  // Naming a forbidden frame next to an allowed one fails the whole call, and the allowed one
  // isn't read either.
  const found = ["Cannot access", "Page /within", "Cannot access"]
  await vi.waitFor(async () => expect(await inWorker("Single", titles)).toEqual(found), PATIENCE)
  await browser.closeTabs()
})

test("an extension reaches the windows that a page of its site fills, and no other site's", async () => {
  // Opens three windows without an address on the server: a blank one, one that is written into,
  // and one from a blob. They take their origin from the page that made them. The user gesture
  // keeps them from being blocked as pop-ups.
  const fill = async (tab: string, host: string) => {
    const made = `URL.createObjectURL(new Blob(["<title>Made by ${host}</title>"], { type: "text/html" }))`
    for (const code of [
      `open("").document.title = "Blank of ${host}"`,
      `open("").document.write("<title>Written by ${host}</title>")`,
      `void open(${made})`,
    ])
      await browser.ask({ _tag: "RunInPage", tab, code, userGesture: true })
  }
  const tab = await openPage("/filling")
  await fill(tab, "127.0.0.1")
  // The windows of the first site stay open while the same tab goes on to fill three more from the
  // second.
  await browser.runInPage(tab, `void (location = "${at("/filling-too", "localhost")}")`)
  await eventually(() => browser.runInPage(tab, "document.title"), "Page /filling-too")
  await fill(tab, "localhost")
  const kinds = ["Blank of", "Written by", "Made by"]
  // The tabs permission lets Single find a tab by its title even where it has no access to the
  // site, so a refusal comes from the script call and not from a missing tab.
  const read = (host: string) =>
    inWorker(
      "Single",
      `Promise.all(${JSON.stringify(kinds.map((kind) => `${kind} ${host}`))}.map(async (title) => {
        const target = { tabId: await tabOf(title) }
        return chrome.scripting.executeScript({ target, func: () => document.title }).then(
          ([{ result }]) => result,
          ({ message }) => message.split(" ", 2).join(" "),
        )
      }))`,
    )
  await eventually(
    () => read("127.0.0.1"),
    kinds.map((kind) => `${kind} 127.0.0.1`),
  )
  await eventually(
    () => read("localhost"),
    kinds.map(() => "Cannot access"),
  )
  await browser.closeTabs()
})

test("a content script that may write to the clipboard copies without a click", async () => {
  // keep.js has renamed the page, so the default title would never turn up.
  await openPage("/kept?copy", "Watched ?copy")
  // Speaks to the active tab, which has to be the one just opened. The content script copies from
  // a text field and answers 300 ms later with whether that worked and what the clipboard then
  // holds.
  const copy = (text: string) =>
    inWorker("Keeper", `chrome.tabs.query({ active: true }).then(([{ id }]) => chrome.tabs.sendMessage(id, "${text}"))`)
  // With text, the selection itself is copied. With the empty text there is nothing selected, and
  // a copy listener supplies "given" instead. The calls run one after the other because they share
  // one clipboard.
  expect([await copy("chosen"), await copy("")]).toEqual([
    [true, "chosen"],
    [true, "given"],
  ])
  await browser.closeTabs()
})

test("each step to another page names that page", async () => {
  const tab = await openPage("/first")
  // Drops what earlier navigations left, so that the list starts with this test.
  await inWorker("Keeper", "void (steps.length = 0)")
  // Nothing is expected to listen on port 1, so the second step fails to connect.
  const pages = [at("/second", "localhost"), "http://127.0.0.1:1/nobody"]
  const reached = ["onBeforeNavigate", "onCommitted", "onDOMContentLoaded", "onCompleted"]
  // Four events for the page that loads and two for the one that fails, six in all and in this
  // order.
  const steps = [
    ...reached.map((name) => `${name} ${pages[0]}`),
    `onBeforeNavigate ${pages[1]}`,
    `onErrorOccurred ${pages[1]}`,
  ]
  for (const [index, page] of pages.entries()) {
    await browser.runInPage(tab, `void (location = ${JSON.stringify(page)})`)
    // After the first page the list must hold four entries, after the second all six, so the
    // earlier ones are checked again.
    const told = steps.slice(0, index === 0 ? reached.length : steps.length)
    // What was open before may still have something to tell.
    const here = `steps.filter((step) => ${JSON.stringify(pages)}.some((page) => step.endsWith(" " + page)))`
    await vi.waitFor(async () => expect(await inWorker("Keeper", here)).toEqual(told), PATIENCE)
  }
  await browser.closeTabs()
})

test("an extension is told the origin that a document really has", async () => {
  const tab = await openPage("/around")
  // The page's own message must have arrived before the list is cleared, or it could slip in
  // afterwards and spoil the comparison.
  await vi.waitFor(async () => expect(await inWorker("Filler", "senders.flat()")).toContain(at("/around")), PATIENCE)
  await inWorker("Filler", "void (senders.length = 0)")
  // The first frame is sandboxed by its header and the third by its attribute, so both have opaque
  // origins. The srcdoc frame between them inherits the page's origin.
  await browser.runInPage(
    tab,
    `document.body.innerHTML = '<iframe src="/boxed"></iframe><iframe srcdoc="own"></iframe><iframe sandbox src="/inner"></iframe>'; 0`,
  )
  // As maps, the pairs compare by address, whichever frame reports first.
  await vi.waitFor(
    async () =>
      expect(new Map((await inWorker("Filler", "senders")) as Array<[string, string]>)).toEqual(
        new Map([
          [at("/boxed"), "null"],
          [at("/inner"), "null"],
          ["about:srcdoc", new URL(at("/")).origin],
        ]),
      ),
    PATIENCE,
  )
})

test("what a frame of another site leads itself to doesn't count as the page around it", async () => {
  const tab = await openPage("/adverts")
  // The server answers with a script that leads the frame on, so it is a document of localhost
  // that starts the step to the data address or to the blank page.
  const leading = (next: string) => `<iframe src="${at(`/advert?next=${next}`, "localhost")}"></iframe>`
  const frames = `<iframe></iframe><iframe srcdoc="own"></iframe><iframe sandbox srcdoc="letter"></iframe>`
  // The first three frames belong to the page itself. Skipping them leaves the two adverts, whose
  // loads are counted.
  await browser.runInPage(
    tab,
    `document.body.innerHTML = ${JSON.stringify(frames + leading("data:text/html,advert") + leading("about:blank"))}
    globalThis.loads = 0
    for (const frame of [...document.querySelectorAll("iframe")].slice(3)) frame.addEventListener("load", () => loads++)`,
  )
  await vi.waitFor(async () => expect(await browser.runInPage(tab, "loads")).toBe(2), PATIENCE)
  // Unlike naming frames by id, asking for all of them leaves out the forbidden ones and doesn't
  // fail the call.
  const target = `{ tabId: await tabOf("Page /adverts"), allFrames: true }`
  const found = await inWorker(
    "Single",
    `(async () => (await chrome.scripting.executeScript({ target: ${target}, func: () => location.href })).map(({ result }) => result))()`,
  )
  // The page, its blank frame and its two srcdoc frames. A second "about:blank" would mean that
  // the advert which went there was taken for a part of the page.
  expect(found).toEqual([at("/adverts"), "about:blank", "about:srcdoc", "about:srcdoc"])
})

test("a page's policy binds what strangers add to it, and not what extensions do", async () => {
  const tab = await openPage("/strict")
  const shown = () => browser.runInPage(tab, "document.documentElement.dataset.shown")
  // The parts are the colours from a style attribute and from a style element, the picture's width
  // of 9, the word from the extension's own frame, and the colours within two inner frames, four
  // equal values that a Set folds into one.
  await vi.waitFor(
    async () => expect(await shown()).toBe("rgb(255, 0, 0) rgb(255, 0, 0) 9 list rgb(255, 0, 0)"),
    PATIENCE,
  )
  // Tries the same from the page's side. The style element and the attribute change nothing, which
  // leaves black text on a transparent background, and assigning to innerHTML throws, hence the
  // final false.
  const byStranger = await browser.runInPage(
    tab,
    `(() => {
      const add = (name, text) => {
        const element = document.body.appendChild(document.createElement(name))
        element.textContent = text
        element.setAttribute("style", "background: red")
        return element
      }
      add("style", "u { color: red }")
      const { color, backgroundColor } = getComputedStyle(add("u", ""))
      let isParsed = true
      try { document.body.innerHTML = "" } catch { isParsed = false }
      return [color, backgroundColor, isParsed].join(" ")
    })()`,
  )
  expect(byStranger).toBe("rgb(0, 0, 0) rgba(0, 0, 0, 0) false")
})

test("a new tab's first page shows what extensions add also while one of them reads the headers of answers", async () => {
  const listen = `chrome.webRequest.onHeadersReceived.addListener(onHeaders, { urls: ["<all_urls>"] }, ["responseHeaders"])`
  // The listener is kept in a global because removing it at the end takes the same function.
  await inWorker(
    "Filler",
    `void (globalThis.onHeaders = ({ url }) => { heard = url }, globalThis.heard = "", ${listen})`,
  )
  // A listener may take effect only some time after it was added, so pages are opened until one is
  // heard of.
  await vi.waitFor(async () => {
    await openPage("/heard")
    await setTimeout(200)
    expect(await inWorker("Filler", "heard")).toBe(at("/heard"))
  }, PATIENCE)
  // Clears the attempts away, so that /strict is the first page of a new tab, which is the case in
  // question.
  await browser.closeTabs()
  const tab = await openPage("/strict")
  const shown = () => browser.runInPage(tab, "document.documentElement.dataset.shown")
  await vi.waitFor(
    async () => expect(await shown()).toBe("rgb(255, 0, 0) rgb(255, 0, 0) 9 list rgb(255, 0, 0)"),
    PATIENCE,
  )
  // The worker lives on, and later tests should run without a listener on headers.
  await inWorker("Filler", "void chrome.webRequest.onHeadersReceived.removeListener(onHeaders)")
})

test("an extension's page in a web page's frame knows its tab, and asks other sites as the extension may", async () => {
  const tab = await openPage("/strict")
  // Until the frame has reported, this parses to 0, which matches nothing and so lets the polling
  // go on.
  const asked = async () =>
    JSON.parse(String(await browser.runInPage(tab, "document.documentElement.dataset.asked ?? 0")))
  const requested = [200, "text/html", "Page /asked"]
  // In order: the title of the tab around the frame, the status of the extension's own picture,
  // the page fetched with PUT, and the one requested with POST. The server sends no headers that
  // would let another origin read its answers, so they are readable through the extension's host
  // permissions alone.
  await vi.waitFor(async () => expect(await asked()).toEqual(["Page /strict", 200, "Page /asked", requested]), PATIENCE)
})

test("what an extension hears of a frame's request leads to that frame, however many others there are", async () => {
  const tab = await openPage("/framing")
  // The pause lets the frame settle on its document before the id is used. A failed call is
  // recorded as its message, so the comparison shows what went wrong.
  const listen = `chrome.webRequest.onCompleted.addListener(async ({ tabId, frameId, url }) => {
    await new Promise((done) => setTimeout(done, 500))
    const target = { tabId, frameIds: [frameId] }
    const [found] = await chrome.scripting.executeScript({ target, func: () => location.href }).catch(({ message }) => [{ result: message }])
    framed.push([url, found.result])
  }, { urls: ["<all_urls>"], types: ["sub_frame"] })`
  await inWorker("Filler", `void (globalThis.framed = [], ${listen})`)
  // Their addresses come in another order than they do, and the first stay blank.
  const add = `(() => {
    const frames = Array.from({ length: 6 }, () => document.body.appendChild(document.createElement("iframe")))
    frames[5].style.display = "none"
    frames.slice(2).reverse().forEach((frame, index) => setTimeout(() => { frame.src = "/inner?" + index }, 50 * index))
  })()`
  await browser.runInPage(tab, add)
  // The last four frames get their addresses from back to front, so frame 5, which is hidden,
  // loads /inner?0 and frame 2 loads /inner?3. Each request's address must equal the one found in
  // the frame that its id leads to.
  const expected = [0, 1, 2, 3].map((index) => [at(`/inner?${index}`), at(`/inner?${index}`)])
  // Sorted, since the listeners may finish in another order than the requests.
  await eventually(async () => ((await inWorker("Filler", "framed")) as Array<unknown>).toSorted(), expected)
})

test("a tab loads once an extension that leads it on has its answer", async () => {
  await openPage("/led")
  // Reloads and updates the tab in turn, six steps in all. Waiting for "complete" before a step
  // makes sure that a "loading" found after it comes from that step and isn't left over from the
  // one before.
  const found = await inWorker(
    "Filler",
    `(async () => {
      const url = "${at("/late")}"
      const { id } = await chrome.tabs.create({ url })
      const status = async () => (await chrome.tabs.get(id)).status
      const steps = [() => chrome.tabs.reload(id), () => chrome.tabs.update(id, { url })]
      const found = []
      for (const step of [...steps, ...steps, ...steps]) {
        while ((await status()) !== "complete") await new Promise((done) => setTimeout(done, 50))
        await step()
        found.push(await status())
      }
      return found
    })()`,
  )
  // The set folds six equal answers into one. A single "complete" or other status would add a
  // second member.
  expect(new Set(found as Array<string>)).toEqual(new Set(["loading"]))
})

test("a content script's file that fails keeps the next one from nothing", async () => {
  const tab = await openPage("/broken")
  const after = () => browser.runInPage(tab, "document.documentElement.dataset.after")
  // The pair of files is declared twice, for the start of the document and for the default time.
  // after.js adds a "+" on each run, so two of them mean that it ran both times although broken.js
  // had thrown before it.
  await vi.waitFor(async () => expect(await after()).toBe("++"), PATIENCE)
})
