/*
 * Checks what is left of cookies, caches, page storage and Chromium's own notes after an
 * extension, the user or the end of a private profile clears them. Two local servers provide the
 * evidence: one gives cacheable answers, the other records the cookie that comes with each
 * request. One extension fetches an address made from each page title, and the other runs requests
 * and clearing on demand and stores data from a page of its own. The tests share one browser and
 * one folder, read Chromium's files directly, and build on tabs and cookies that earlier tests
 * left.
 */
import { createHash } from "node:crypto"
import { once } from "node:events"
import { existsSync, readdirSync, readFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { setTimeout } from "node:timers/promises"
import { activeTabOf } from "@ferrune/protocol"
import { expect, it } from "vitest"
import { DrivenBrowser, freshFolder, startSite } from "./driver.ts"
import { placeExtension } from "./extension-files.ts"
import { eventually } from "./patience.ts"
import { share } from "./share.ts"
import { userOf } from "./user.ts"

const folder = freshFolder()
let site: Awaited<ReturnType<typeof startSite>>
let browser: DrivenBrowser
/**
 * The browser is passed as a function because the last test replaces it after each restart.
 */
const { press } = userOf(() => browser)

/**
 * The max-age lets Chromium keep each answer, so the address of a fetched title can later be found
 * among the cache files.
 */
const ratings = createServer((_, response) => response.setHeader("cache-control", "max-age=1000").end("good"))

/** What it was told by cookies. It gives one to each request, and to the sockets at "/new". */
const recognised: Array<string | undefined> = []
/**
 * SameSite=None lets the cookie go along with cross-site requests, and browsers accept that value
 * only together with Secure.
 */
const COOKIE = "user=ada; SameSite=None; Secure; max-age=1000"
const mailbox = createServer(({ headers }, response) => {
  // Noted before the answer goes out, so the entry is there once the client sees its request
  // finished. A request without a cookie adds undefined.
  recognised.push(headers.cookie)
  response.setHeader("set-cookie", COOKIE).end()
}).on("upgrade", ({ url, headers }, socket) => {
  recognised.push(headers.cookie)
  // The WebSocket handshake asks for the SHA-1 of the client's key followed by this fixed text, in
  // base64. With another value the browser refuses the connection.
  const key = `${headers["sec-websocket-key"]}258EAFA5-E914-47DA-95CA-C5AB0DC85B11`
  const accept = createHash("sha1").update(key).digest("base64")
  const answer = [
    "Upgrade: websocket",
    "Connection: Upgrade",
    `Sec-WebSocket-Accept: ${accept}`,
    ...(url === "/new" ? [`Set-Cookie: ${COOKIE}`] : []),
  ]
  // Ending the socket right after the handshake makes the client's close event fire, which is what
  // the request in the worker waits for.
  socket.end(`HTTP/1.1 101 Switching Protocols\r\n${answer.join("\r\n")}\r\n\r\n`)
})
const mailboxAt = () => `localhost:${(mailbox.address() as AddressInfo).port}`

const setUp = async () => {
  site = await startSite()
  ratings.listen(0, "127.0.0.1")
  mailbox.listen(0, "127.0.0.1")
  // Port 0 lets the system choose, so the addresses can be read only once both servers listen.
  await Promise.all([once(ratings, "listening"), once(mailbox, "listening")])
  const ratingsAt = `http://localhost:${(ratings.address() as AddressInfo).port}/`
  // Spaces become dashes: a page titled "Page secret" leads to a request for "/Page-secret", the
  // text that the cache is searched for.
  const worker = `chrome.tabs.onUpdated.addListener((_, { title }) => title && fetch("${ratingsAt}" + title.replaceAll(" ", "-")))`
  const manifest = {
    permissions: ["tabs"],
    host_permissions: ["http://*/*"],
    background: { service_worker: "worker.js" },
  }
  placeExtension(folder.path, "a".repeat(32), { name: "Rater", ...manifest }, { "worker.js": worker })
  // On installation this extension opens its page in the background, and opening the database
  // there leaves a folder on disk that can be counted for each profile.
  placeExtension(
    folder.path,
    "b".repeat(32),
    { name: "Keeper", permissions: ["browsingData"], background: { service_worker: "worker.js" } },
    {
      // Chromium ends a worker that rests.
      "worker.js": `chrome.runtime.onInstalled.addListener(() => chrome.tabs.create({ url: "keep.html", active: false }))
        setInterval(() => chrome.runtime.getPlatformInfo(), 10_000)`,
      "keep.html": `<script src="keep.js"></script>`,
      "keep.js": `indexedDB.open("kept").onsuccess = () => { document.title = "Kept" }`,
    },
  )
  browser = await DrivenBrowser.start(folder.path)
}
const tearDown = async () => {
  // The browser goes first, so that it no longer uses the servers or writes to the folder when
  // those are taken away.
  await browser.quit()
  site.close()
  ratings.close()
  mailbox.close()
  folder.remove()
}
share(setUp, tearDown)

const clickInOverlay = (label: string) =>
  browser.run(`[...document.querySelectorAll("button")].find((one) => one.innerText === "${label}").click()`, "Overlay")

/** What Chromium keeps of what extensions fetched. */
const isFetched = (name: string) => {
  const cache = join(folder.path, "Chromium", "Default", "Cache")
  // The search reads the files' raw bytes, at any depth, so it finds an address wherever Chromium
  // put it.
  const files = readdirSync(cache, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile())
  return files.some((file) => readFileSync(join(file.parentPath, file.name)).includes(name))
}

/** Whether Chromium has written down that a page of the site was closed. */
const isNoted = (host: string) => {
  const notes = join(folder.path, "Chromium", "Default", "Site Characteristics Database")
  // The database is searched for the MD5 digest of the host in hex, not for the host itself.
  const digest = createHash("md5").update(host).digest("hex")
  // Until Chromium has made the folder, nothing counts as noted.
  return existsSync(notes) && readdirSync(notes).some((name) => readFileSync(join(notes, name)).includes(digest))
}

/** The profiles in which pages of an extension have stored something. */
const keptByPages = () =>
  readdirSync(join(folder.path, "Chromium", "Default", "Storage"), { recursive: true, encoding: "utf8" }).filter(
    (path) => /chrome-extension_[a-p]+_0\.indexeddb\.leveldb$/.test(path),
  ).length

/** The cookie that a server gets from an extension's worker. */
const sentBy = async (request: string) => {
  await browser.ask({ _tag: "RunInWorker", name: "Keeper", code: request })
  // The worker's request has finished by now, so the last entry belongs to it as long as nothing
  // else asks the mailbox meanwhile.
  return recognised.at(-1)
}
const bySocket = (path = "") =>
  sentBy(`new Promise((done) => { new WebSocket("ws://${mailboxAt()}/${path}").onclose = () => done(1) })`)

it("clears for an extension what it names, from the time that it says", async () => {
  await browser.send({ _tag: "OpenTab", input: site.url("kept") })
  const { activeTabId } = await browser.until("the page", ({ tabs }) => tabs.some(({ title }) => title === "Page kept"))
  const inPage = (code: string) => browser.runInPage(activeTabId ?? "", code)
  await inPage(`document.cookie = "user=ada; max-age=1000"
    localStorage.draft = "hello"
    caches.open("pictures").then((cache) => cache.put("ada", new Response("ada"))).then(() => 1)`)
  // The start time is code that the worker evaluates, so "Date.now() + 60_000" is reckoned at the
  // moment of clearing.
  const left = async (since: string, kinds: object) => {
    const code = `chrome.browsingData.remove({ since: ${since} }, ${JSON.stringify(kinds)}).then(() => 1)`
    await browser.ask({ _tag: "RunInWorker", name: "Keeper", code })
    // Empty values are dropped before joining, so the result names just what is left:
    // "pictures,hello,user=ada" at first and an empty text at the end.
    return inPage(
      `caches.keys().then((names) => [...names, localStorage.draft, document.cookie].filter(Boolean).join())`,
    )
  }
  // Nothing was stored after a moment that lies a minute ahead, so cookies and local storage stay.
  expect(await left("Date.now() + 60_000", { cookies: true, localStorage: true })).toBe("pictures,hello,user=ada")
  // Cache storage goes in spite of the same future start, whereas the kinds not named stay.
  expect(await left("Date.now() + 60_000", { cache: true, cacheStorage: true })).toBe("hello,user=ada")
  // A start of 0 covers all time, and the cookie still stays until it is named itself.
  expect(await left("0", { localStorage: true })).toBe("user=ada")
  expect(await left("0", { cookies: true })).toBe("")
})

it("clears what the user confirms, and says so when it is gone", async () => {
  await browser.send({ _tag: "OpenTab", input: site.url("visited") })
  // Until it has its own title, a page that is just coming takes no keys.
  const { activeTabId } = await browser.until("the page", ({ tabs }) =>
    tabs.some(({ title }) => title === "Page visited"),
  )
  const cookie = () => browser.runInPage(activeTabId ?? "", "document.cookie")
  await browser.runInPage(activeTabId ?? "", "document.cookie = 'user=ada; max-age=1000'")
  expect(await cookie()).toBe("user=ada")
  while (!isFetched("/Rated-")) {
    // The time makes each title new, so every round causes a request to an address that is not
    // cached yet. The loop ends once one of them is on disk.
    await browser.runInPage(activeTabId ?? "", "document.title = 'Rated ' + Date.now()")
    // What is still on its way as the cache is cleared would lie in there afterwards.
    await setTimeout(1_000)
  }

  await bySocket("new")
  // Shows that the cookie is really sent before clearing. Without this, its absence at the end
  // would prove nothing.
  expect(await bySocket()).toBe("user=ada")

  await press("Ctrl+Shift+Backspace")
  await browser.untilShown("Only data in", "Overlay")
  await clickInOverlay("Clear browsing data…")
  await browser.untilShown("from the last hour?", "Overlay")
  await clickInOverlay("Clear")
  await browser.untilShown("Cleared", "Overlay")
  // The page's cookie and the reported state are read together: the message must not come before
  // the data is gone.
  expect([await cookie(), (await browser.state()).clearing]).toEqual(["", "Cleared"])
  expect(isFetched("/Rated-")).toBe(false)
  expect(await bySocket()).toBeUndefined()
})

it("signs the user out of the one site whose data they clear", async () => {
  const signIn = async (host: string) => {
    // Only the host changes, so one server appears as two sites with separate cookies and storage.
    await browser.send({ _tag: "OpenTab", input: site.url(host).replace("127.0.0.1", host) })
    const { activeTabId } = await browser.until(host, (state) => activeTabOf(state)?.title === `Page ${host}`)
    await browser.runInPage(activeTabId ?? "", "document.cookie = 'user=ada; max-age=1000'; localStorage.user = 'ada'")
    // The reader keeps the tab's id, so it still reaches the first site after the second has
    // become active.
    return () => browser.runInPage(activeTabId ?? "", "[document.cookie, localStorage.user ?? null]")
  }
  // The site to clear is opened last, since the site menu is then asked for while its tab is
  // active.
  const [kept, cleared] = [await signIn("kept.localhost"), await signIn("cleared.localhost")]
  await browser.send({ _tag: "ShowSiteMenu", x: 100, y: 100 })
  await browser.untilShown("Clear Cookies and Site Data", "Overlay")
  await clickInOverlay("Clear Cookies and Site Data")
  await eventually(cleared, ["", null])
  expect(await kept()).toEqual(["user=ada", "ada"])
})

it("leaves neither private sites' digests nor what extensions looked up there, and the user signed in elsewhere", async () => {
  // This tab is taken before the private profile opens, so its cookie shows later whether the
  // user's own data survived.
  const { activeTabId } = await browser.state()
  await browser.runInPage(activeTabId ?? "", "document.cookie = 'user=ada; max-age=1000'")
  await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
  await browser.until("the private profile", ({ profiles }) => profiles.length === 2)
  // Chromium notes only pages that had come to rest, a moment after they close.
  for (let stay = 4_000; !isNoted("private.localhost"); stay *= 2) {
    await browser.send({ _tag: "OpenTab", input: site.url("secret").replace("127.0.0.1", "private.localhost") })
    // Each failed round doubles the rest: 4 seconds, then 8, then 16, until the digest is found.
    await setTimeout(stay)
    await browser.closeTabs()
    await setTimeout(500)
  }
  await eventually(() => isFetched("Page-secret"), true)
  await browser.send({ _tag: "RunAction", id: "ClosePrivateProfile" })
  // Both traces must be gone at the same time, as either one keeps the result true.
  await eventually(() => isFetched("Page-secret") || isNoted("private.localhost"), false)
  // A clearing that reached too far might end a little later, so the cookie is checked after a
  // pause.
  await setTimeout(500)
  expect(await browser.runInPage(activeTabId ?? "", "document.cookie")).toBe("user=ada")
})

it("sends no cookies that other profiles' extensions got", async () => {
  const fetched = () =>
    sentBy(`fetch("http://${mailboxAt()}", { credentials: "include", mode: "no-cors" }).then(() => 1)`)
  // The first answer sets a cookie, yet the second request must come without one too.
  expect([await fetched(), await fetched()]).toEqual([undefined, undefined])
})

it("leaves nothing of what extensions' pages stored in a private profile, however that ends", async () => {
  const openPrivate = async () => {
    // Starting from one store makes sure that the second one counted below comes from the new
    // profile.
    await eventually(keptByPages, 1)
    await browser.send({ _tag: "RunAction", id: "NewPrivateProfile" })
    await eventually(keptByPages, 2)
  }
  await openPrivate()
  await bySocket("new")
  await browser.send({ _tag: "RunAction", id: "ClosePrivateProfile" })
  await eventually(keptByPages, 1)
  await eventually(() => bySocket(), undefined)
  await openPrivate()
  await browser.quit()
  // No browser runs at this point, so the private store must have been removed by the time that
  // quitting is over or soon after.
  await eventually(keptByPages, 1)
  browser = await DrivenBrowser.start(folder.path)
  await openPrivate()
  // A killed process cannot tidy up, so here the next start has to remove what was left.
  await browser.quit("SIGKILL")
  browser = await DrivenBrowser.start(folder.path)
  await eventually(keptByPages, 1)
})
