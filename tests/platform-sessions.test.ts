/*
 * Drives a real headless Chromium through the platform's sessions and compares what the page, the
 * session's handlers and the test server saw. One browser, one window and one server are shared
 * through module variables; `start` refills the browser ones, so a test can stop Chromium and
 * start it again on the same profile folder. Tests are kept apart by fresh partition names, not by
 * fresh browsers. The usual path is to install handlers on a partition, open a page, act in it
 * through `run`, and then check the outcome. Because restarts replace the shared variables, the
 * tests have to run one after another.
 */
import { spawnSync } from "node:child_process"
import { randomUUID } from "node:crypto"
import { once } from "node:events"
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from "node:fs"
import { createServer } from "node:http"
import { type AddressInfo, connect } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import {
  type Chromium,
  type DownloadEnd,
  type NativeCookie,
  type NativeDownload,
  type NativePage,
  type NativePermissionRequest,
  Pages,
  runInFrame,
  Sessions,
  startChromium,
  Windows,
} from "@ferrune/platform"
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { createCertificate } from "../packages/platform/src/chromium/serving/certificate.ts"
import { HiddenFrame } from "../packages/platform/src/session/hidden-frame.ts"
import { type MisbehavingServer, startServer } from "./misbehaving-server.ts"
import { PATIENCE } from "./patience.ts"

const FILL = { x: 0, y: 0, width: 800, height: 600 }
/** A camera, a microphone and a screen that show a test picture. */
const FLAGS = ["--use-fake-device-for-media-stream"]

/**
 * Holds the profile, the "arriving" folder for downloads under way and the "saved" folder for
 * finished ones. It outlives restarts, which is what lets a test look for cookies afterwards.
 */
let folder: string
let server: MisbehavingServer
let chromium: Chromium
let pages: Pages
let sessions: Sessions
/**
 * Bound to the window of the latest `start`. Call it through this variable, since a copy taken
 * before a restart would add pages to the old window.
 */
let show: (page: NativePage) => void
let closeWindow: () => Promise<void>
/** Fresh for each try of a test. */
let partition: string
/**
 * The same random id as in `partition`, without the "persist:" prefix. They are two separate
 * partitions, and a file name that contains this id may belong to either.
 */
let inMemory: string

/**
 * Replaces every browser variable at once, so anything taken from `pages` or `sessions` before is
 * stale afterwards. Stop the running Chromium first, because both would use the same profile
 * folder. Extra flags hold until the next call.
 */
const start = async (...flags: ReadonlyArray<string>) => {
  const profileFolder = join(folder, "profile")
  chromium = await startChromium({ profileFolder, interfaceFiles: folder, headless: true, flags: [...FLAGS, ...flags] })
  const windows = new Windows(chromium)
  pages = new Pages(windows)
  sessions = new Sessions(windows, pages, join(folder, "arriving"))
  const window = windows.createWindow(FILL)
  window.show()
  // The listener is added before the window is closed, so the event can't slip by unheard.
  closeWindow = () =>
    new Promise((closed) => {
      window.on("closed", () => closed())
      window.close()
    })
  show = ({ view }) => {
    view.setBounds(FILL)
    window.addView(view)
  }
}

/**
 * The path is resolved against the server's origin, so "/members" leads to the test server while a
 * complete address replaces the origin altogether. The certificate test with the proxy relies on
 * the latter.
 */
const openPage = async (partition: string, path = "/"): Promise<NativePage> => {
  const page = pages.create(partition)
  show(page)
  await page.load(new URL(path, server.origin).href)
  return page
}

/**
 * Evaluates in the page's own frame as if the user had just acted, waits for a promise and brings
 * the result back as plain data. Therefore `undefined` inside an array arrives as null.
 */
const run = async (page: NativePage, expression: string): Promise<unknown> => {
  const { session } = page.frame!
  const { result, exceptionDetails } = await session.send(
    "Runtime.evaluate",
    {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    },
    { timeout: 0 },
  )
  // An exception doesn't reject: its description is returned as if it were the result. A test that
  // ignores the result of `run` won't notice that its script threw.
  return exceptionDetails?.exception?.description ?? result.value
}

/**
 * By default a lasting cookie: the expiry counts in seconds and lies 1000 ahead. Pass
 * `expirationDate: undefined` to override that, as later details win over the defaults.
 */
const cookie = (details: Partial<NativeCookie>): NativeCookie => ({
  url: `${server.origin}/`,
  name: "kept",
  value: "1",
  path: "/",
  secure: false,
  httpOnly: true,
  sameSite: "lax",
  expirationDate: Math.round(Date.now() / 1000) + 1000,
  ...details,
})

/**
 * Sorted, so that expectations don't depend on the order in which cookies are listed.
 */
const namesOf = async (partition: string) => (await sessions.from(partition).cookies()).map(({ name }) => name).sort()

/** Has a partition's downloads saved under their own names, and gives the next one when it has ended. */
const nextDownload = (partition: string, started: (download: NativeDownload) => void = () => {}) => {
  const saved = join(folder, "saved")
  return new Promise<{ download: NativeDownload; end: DownloadEnd; path: string }>((resolve) => {
    // Replaces all handlers of the partition, including those that `allow` installed, and has to
    // happen before the download is triggered. The promise settles with the first download that
    // ends; later ones are still saved, but resolve nothing.
    sessions.from(partition).handlers = {
      download: (download) => {
        const path = join(saved, download.suggestedName)
        download.saveTo(path)
        // Listens before `started` runs, so a caller that cancels right there still gets the end.
        download.on("done", (end) => resolve({ download, end, path }))
        started(download)
      },
    }
  })
}

const click = async (page: NativePage, path: string) => {
  // Lies inside the 800 by 600 view that `FILL` describes. Without a matching release the press
  // makes no click of its own; the download comes from the link that is appended next.
  const press = { type: "mousePressed", x: 400, y: 400, button: "left" } as const
  await page.frame?.session.send("Input.dispatchMouseEvent", press)
  await run(
    page,
    `document.body.append(Object.assign(document.createElement("a"), { href: "${path}" })); document.body.lastChild.click()`,
  )
}

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "platform-sessions-"))
  server = await startServer()
  await start()
})

// Chromium has to be gone before its profile is deleted, or it could still be writing there. The
// retries help with files that are released late.
afterAll(async () => {
  await chromium.stop()
  server.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

// Handlers need no reset, since they belong to partition names that aren't used again. The
// certificate question is shared by all partitions and would leak into the next test, and a
// leftover in "saved" would spoil the check that this folder is empty.
beforeEach(() => {
  inMemory = randomUUID()
  partition = `persist:${inMemory}`
  for (const page of pages.all) page.close()
  sessions.certificates.question = undefined
  rmSync(join(folder, "saved"), { recursive: true, force: true })
})

test("cookies keep every field, stay in their partition and go with their site", async () => {
  const session = sessions.from(partition)
  const cookies = [
    cookie({}),
    cookie({ url: "https://example.com/in", name: "shared", domain: ".example.com", path: "/in", secure: true }),
    cookie({ url: "https://other.org/", name: "other", secure: true, sameSite: "strict" }),
  ]
  for (const each of cookies) await session.setCookie(each)
  const listed = await session.cookies()
  // Sorted by name the order is kept, other, shared, hence the indexes 0, 2, 1. The first address
  // comes back without the server's port, because cookies belong to a host and not to a port.
  expect(listed.toSorted((a, b) => a.name.localeCompare(b.name))).toEqual([
    { ...cookies[0], url: "http://127.0.0.1/" },
    cookies[2],
    cookies[1],
  ])
  expect(await namesOf(inMemory)).toEqual([])
  await expect(session.setCookie(cookie({ url: "nowhere" }))).rejects.toThrow()

  // The cookie "shared" was set for the domain above this host, and goes as well: clearing works
  // by site and not by exact host.
  await session.clearData("https://www.example.com")
  expect(await namesOf(partition)).toEqual(["kept", "other"])
  await session.clearData()
  expect(await namesOf(partition)).toEqual([])
})

test("requests carry the partition's cookies, and fail when they should", async () => {
  const session = sessions.from(partition)
  const fetch = (path: string, options = {}) => session.fetch(`${server.origin}${path}`, options)
  // Leaves two cookies in the partition, which the echoed headers below must show though the
  // request itself names none.
  await fetch("/login")
  const headers = { "Content-Type": "application/json", Origin: "https://ferrune.example" }
  // The "é" takes two bytes in UTF-8, so a body whose length was counted in characters would come
  // out cut.
  const response = await fetch("/echo", { method: "POST", headers, body: '{"é":1}' })
  expect(response.status).toBe(200)
  expect(await response.json()).toMatchObject({
    method: "POST",
    body: '{"é":1}',
    headers: {
      cookie: "session=hidden; seen=1",
      origin: "https://ferrune.example",
      "content-type": "application/json",
    },
  })
  expect((await fetch("/redirect")).url).toBe(`${server.origin}/echo`)
  expect((await fetch("/missing")).status).toBe(404)
  expect(await (await fetch("/members")).text()).toBe("Strangers see this")
  await expect(fetch("/redirect", { redirect: "error" })).rejects.toThrow("redirects")
  await expect(fetch("/stops-halfway")).rejects.toThrow("broke off")
  await expect(fetch("/slow-file", { signal: AbortSignal.timeout(100) })).rejects.toThrow("timeout")
  await expect(fetch("/endless", { maxBytes: 1_000_000 })).rejects.toThrow("too long")
  // The server's list grows through the whole run, so only what is added after this point counts.
  const before = server.requests.length
  // Three requests, two of which reach the server: the first fills the cache, the second is
  // answered from it, and the third passes it by because `cached` is false.
  for (const cached of [true, true, false]) await fetch("/cached?asked", { cached })
  expect(server.requests.slice(before)).toEqual(["GET /cached", "GET /cached"])
  await expect(session.fetch("file:///etc/passwd")).rejects.toThrow("Only web addresses")
})

test("clearing empties a partition's storage and its cache, and no other's", async () => {
  // Puts one thing into each of three stores: local storage, the cache storage that scripts use,
  // and the browser's HTTP cache.
  const fill = `(async () => {
    localStorage.kept = 1
    await (await caches.open("kept")).put("/x", new Response("x"))
    await fetch("/cached")
  })()`
  const look =
    "(async () => [localStorage.kept, (await caches.keys()).length, await fetch('/cached').then((r) => r.text())])()"
  const [page, other] = [await openPage(partition), await openPage(inMemory)]
  await Promise.all([run(page, fill), run(other, fill)])
  await sessions.from(partition).clearData()
  // The HTTP cache is cleared by a call of its own, with 0 as the start of the time span.
  await sessions.from(partition).clearSince(0, { cache: true })
  const before = server.requests.length
  // The text "kept" is what the server answers, so it alone says nothing about the cache. The
  // proof is the one new request, which shows that the cached copy was gone.
  expect(await run(page, look)).toEqual([null, 0, "kept"])
  expect(server.requests.slice(before)).toEqual(["GET /cached"])
  expect(await run(other, look)).toEqual(["1", 1, "kept"])
  // Still one request more than before: the other partition answered from its own cache, which the
  // clearing didn't touch.
  expect(server.requests.length).toBe(before + 1)
})

test("a page's file arrives where it was asked to, with the page that started it", async () => {
  const page = await openPage(partition)
  // Has to come before the click, or the download could start while no handler is there to take
  // it.
  const arrived = nextDownload(partition)
  await click(page, "/file")
  const { download, end, path } = await arrived
  expect([end, download.page, download.url]).toEqual(["Completed", page, `${server.origin}/file`])
  expect(readFileSync(path, "utf8")).toBe("hello")

  // With no handler to say where the file should go, nothing may stay behind in the folder for
  // downloads under way.
  sessions.from(partition).handlers = {}
  await click(page, "/file")
  await vi.waitFor(() => expect(readdirSync(join(folder, "arriving"))).toEqual([]), PATIENCE)
})

test("a file pauses, goes on, and leaves nothing when it is cancelled or breaks off", async () => {
  const page = await openPage(partition)
  // Set when a download starts, because the promise from `nextDownload` gives it only once it has
  // ended, too late to pause or cancel it.
  let current: NativeDownload | undefined
  // Each call replaces the partition's handlers. A download that is already under way isn't
  // affected, as its listener for the end was attached when it started.
  const take = (path: string) => {
    const arrived = nextDownload(partition, (download) => {
      current = download
    })
    return click(page, path).then(() => arrived)
  }
  // Not awaited, since this file doesn't end before the server is told to finish.
  const arrived = take("/slow-file")
  await vi.waitFor(() => expect(current?.receivedBytes).toBeGreaterThan(0), PATIENCE)
  // Kept apart because the next `take` points `current` at another download.
  const paused = current!
  await paused.pause()
  server.finish()
  // A file that is asked for later overtakes it.
  rmSync((await take("/file")).path)
  // The rest was released while the download was paused, and another file has come through
  // completely since. That it is still paused shows that the pause holds and isn't just a delay.
  expect([paused.state, paused.totalBytes]).toEqual(["Paused", 200_000])
  await paused.resume()
  const whole = await arrived
  expect([whole.end, readFileSync(whole.path).length]).toEqual(["Completed", 200_000])
  rmSync(whole.path)

  const cancelled = take("/slow-file")
  // Until the new download starts, `current` is still the finished one. Waiting for this state
  // keeps the cancel from going to the wrong download.
  await vi.waitFor(() => expect(current?.state).toBe("Progressing"), PATIENCE)
  current?.cancel()
  expect((await cancelled).end).toBe("Cancelled")
  expect((await take("/stops-halfway")).end).toBe("Interrupted")
  // The two complete files were removed by hand above, so whatever is found here would come from
  // the cancelled or the interrupted one.
  expect([...readdirSync(join(folder, "saved")), ...readdirSync(join(folder, "arriving"))]).toEqual([])
})

test("a file that the browser fetches itself comes with the cookies, or as an interrupted one", async () => {
  const session = sessions.from(partition)
  await session.setCookie(cookie({ name: "login" }))
  const download = async (path: string) => {
    const arrived = nextDownload(partition)
    // No page takes part, so the cookie that the echo shows can only come from the partition.
    await session.download(`${server.origin}${path}`)
    return arrived
  }
  const whole = await download("/echo")
  expect(JSON.parse(readFileSync(whole.path, "utf8"))).toMatchObject({ headers: { cookie: "login=1" } })
  // An error answer must not end up as a saved file that looks complete.
  expect((await download("/missing")).end).toBe("Interrupted")
  const ended = new Promise((resolve) => {
    session.handlers = {
      download: (next) => {
        // `whole.path` is a file, so no folder can exist at that place and saving there is bound
        // to fail. `nextDownload` is of no use here, because it picks the path itself.
        next.saveTo(join(whole.path, "below-a-file"))
        next.on("done", resolve)
      },
    }
  })
  await session.download(`${server.origin}/file`)
  expect(await ended).toBe("Interrupted")
})

/**
 * Builds the script text around a call that is still open: `call` must end with its opening
 * bracket, and the closing one is added here. The script gives the kinds of the tracks or the name
 * of the error, so a refusal is a value to compare and not an exception.
 */
const use = (constraints: string, call = "navigator.mediaDevices.getUserMedia(") =>
  `${call}${constraints}).then((stream) => stream.getTracks().map(({ kind }) => kind), ({ name }) => name)`

/** Has a partition allow what is listed, by permission or kind of media, and gives what it is asked. */
const allow = (partition: string, ...allowed: ReadonlyArray<string>) => {
  // The caller gets this very array and sees it grow. Entries lack the page, so they can be
  // compared as plain data.
  const asked: Array<Omit<NativePermissionRequest, "page">> = []
  sessions.from(partition).handlers = {
    requestPermission: async ({ page: _, ...request }) => {
      asked.push(request)
      const { permission, mediaTypes } = request
      // A request for media passes if every kind in it is allowed: with "audio" allowed, ["video",
      // "audio"] is refused and ["audio"] granted. Other requests go by the permission's name.
      return (permission === "media" ? mediaTypes : [permission]).every((name) => allowed.includes(name))
    },
    // Mere checks aren't recorded, so the length of the returned array counts real questions.
    checkPermission: ({ permission, mediaType }) => allowed.includes(mediaType ?? permission),
  }
  return asked
}

test("a page gets only what its session allows, and a hidden one nothing", async () => {
  const page = await openPage(partition)
  const notify = "Notification.requestPermission().then((answer) => [answer, Notification.permission])"
  const locate = (timeout: number) =>
    `new Promise((done) => navigator.geolocation.getCurrentPosition(() => done("found"), ({ code }) => done(code), { timeout: ${timeout} }))`
  const states = `Promise.all(["camera", "microphone", "geolocation"].map((name) => navigator.permissions.query({ name }).then(({ state }) => state)))`
  // The codes that the geolocation standard gives its errors. They tell a refusal from a permitted
  // search that found nothing in time.
  const [DENIED, TIMED_OUT] = [1, 3]

  const refused = allow(partition)
  expect(await run(page, use("{ audio: true, video: { width: 100 } }"))).toBe("NotAllowedError")
  expect(await run(page, locate(60_000))).toBe(DENIED)
  expect(await run(page, notify)).toEqual(["denied", "denied"])
  expect(refused).toMatchObject([
    { permission: "media", mediaTypes: ["video", "audio"], isMainFrame: true },
    { permission: "geolocation", mediaTypes: [], isMainFrame: true },
    { permission: "notifications", mediaTypes: [], isMainFrame: true },
  ])

  const asked = allow(partition, "audio", "geolocation")
  expect(await run(page, use("{ audio: true }"))).toEqual(["audio"])
  // Running out of time is the success here: the page was let through, and 50 milliseconds pass
  // without a position. A refusal would give 1.
  expect(await run(page, locate(50))).toBe(TIMED_OUT)
  expect(await run(page, states)).toEqual(["prompt", "granted", "granted"])

  sessions.questions.refuseAll(page)
  expect(await run(page, use("{ audio: true }"))).toBe("NotAllowedError")
  // The two are the earlier requests for the microphone and the position. The last one was refused
  // without the handler being asked, though the handler would have allowed it.
  expect(asked).toHaveLength(2)
})

test("a page gets unasked what every site gets, and is refused in the usual ways", async () => {
  const page = await openPage(partition)
  const asked = allow(partition)
  // Maps each script to its expected answer. Keys keep their order of insertion, so the answers
  // can be compared with the values by position.
  const tries = {
    "navigator.wakeLock.request('screen').then(({ type }) => type)": "screen",
    "navigator.storage.persist()": true,
    "navigator.credentials.get({ password: true })": null,
    "navigator.credentials.preventSilentAccess().then(() => 'signed out')": "signed out",
    "Object.assign(document.createElement('video'), { disablePictureInPicture: true }).requestPictureInPicture()":
      "InvalidStateError",
    // A shop takes an "AbortError" for its customer's wish, and anything else as a reason to show its own form.
    "(async () => new PaymentRequest([{ supportedMethods: 'basic-card' }], { total: { label: '', amount: { currency: 'EUR', value: '1' } } }).show())()":
      "NotSupportedError",
  }
  // The keys are joined with commas into an array literal, so all tries run together. A rejection
  // becomes the error's name, which keeps one failure from hiding the other answers.
  const answers = await run(
    page,
    `Promise.all([${Object.keys(tries)}].map((tried) => tried.catch(({ name }) => name)))`,
  )
  expect(answers).toEqual(Object.values(tries))
  expect(asked).toEqual([])
})

test("a page that may use the microphone finds no way to the camera", async () => {
  const page = await openPage(partition)
  allow(partition, "audio")
  // It shows us a wish for the microphone alone, and Chromium the true one.
  const twoFaced =
    "{ get audio() { return !reads++ || wanted.audio }, get video() { return reads++ > 1 && wanted.video } }"
  // Each way ends with an open bracket, as `use` needs. In the first, the getters count reads,
  // audio before video. For a wish of video alone, the first round reads 0 and 1 and shows audio
  // true, video false; the second reads 2 and 3 and shows no audio, video true. The second way
  // takes the functions of a new frame, and the third the older call with callbacks.
  const ways = [
    `((wanted, reads = 0) => navigator.mediaDevices.getUserMedia(${twoFaced}))(`,
    "document.body.appendChild(document.createElement('iframe')).contentWindow.navigator.mediaDevices.getUserMedia(",
    "((wanted) => new Promise((...ends) => navigator.webkitGetUserMedia(wanted, ...ends)))(",
  ]
  // All ways run in the same page, so an allowance that one leaves unused would be there for the
  // next to take.
  for (const way of ways) {
    // An allowed request that fails early must leave nothing over for the next one.
    expect(await run(page, use("{ audio: { deviceId: { exact: 'none' } } }"))).toBe("OverconstrainedError")
    // The three run at the same time, so the allowance for the last one, microphone alone, must
    // not be spent on the two that want the camera.
    const attempts = ["{ video: true }", "{ audio: true, video: true }", "{ audio: true }"].map((it) => use(it, way))
    expect(await run(page, `Promise.all([${attempts}])`), way).toEqual([
      "NotAllowedError",
      "NotAllowedError",
      ["audio"],
    ])
  }
})

/** What the site's document and its three kinds of worker read at their start and now, and whether they can notify. */
const notifyEverywhere = (page: NativePage) => run(page, "everywhere(true)")

test("a site notifies from documents and workers where it is allowed, and nowhere else, though one of its pages crashed", async () => {
  const allowed = sessions.from(partition)
  allow(partition, "notifications")
  // Has to follow `allow`, which replaces the handlers as a whole; spreading them keeps the
  // permission handlers beside the added one.
  allowed.handlers = { ...allowed.handlers, notifyingOrigins: () => [server.origin] }
  const { session } = (await openPage(partition)).frame!
  // Neither awaited nor allowed to reject, as a page that has crashed may never answer the
  // command. The wait below watches for the crash itself.
  void session.send("Page.crash").catch(() => {})
  await vi.waitUntil(() => session.isCrashed, PATIENCE)
  const page = await openPage(partition, "/notifying")
  expect(await notifyEverywhere(page)).toEqual(Array(4).fill("granted granted granted shown"))

  const elsewhere = await openPage(inMemory, "/notifying")
  // The document and the workers differ: where nothing was decided, the document may still ask and
  // reads "default", while the three workers read "denied".
  const refused = ["default default prompt refused", ...Array(3).fill("denied denied denied refused")]
  expect(await notifyEverywhere(elsewhere)).toEqual(refused)

  // Changing the handlers alone tells open pages nothing; the second call has the new answers
  // applied to what is already running.
  const review = (partition: string, ...allowed: ReadonlyArray<string>) => {
    allow(partition, ...allowed)
    sessions.questions.review(partition)
  }
  // The two partitions swap roles, so withdrawing and granting are both seen in pages that stay
  // open.
  review(partition)
  review(inMemory, "notifications")
  await expect.poll(() => run(page, "everywhere()"), PATIENCE).toEqual(["default", "denied", "denied", "denied"])
  await expect.poll(() => run(elsewhere, "everywhere()"), PATIENCE).toEqual(Array(4).fill("granted"))
  // Only the ends are compared, because the first words still tell what was read at the start,
  // under the old answers.
  expect(await notifyEverywhere(page)).toEqual(Array(4).fill(expect.stringMatching(/refused$/)))
  expect(await notifyEverywhere(elsewhere)).toEqual(Array(4).fill(expect.stringMatching(/granted granted shown$/)))
})

test.each([
  ["a link", "mail.click()", "mailto:someone@example.com"],
  ["a link to a new tab", "mail.target = '_blank'; mail.click()", "mailto:someone@example.com"],
  ["a redirect", "location = '/to?meet://room'", "meet://room"],
  ["a blank frame", "document.body.appendChild(document.createElement('iframe')).src = 'meet://a'", "meet://a"],
  ["a frame's redirect", "document.body.innerHTML = '<iframe src=/to?meet://b></iframe>'", "meet://b"],
])("%s to another application is asked about, and the page stays", async (_, code, externalUrl) => {
  const page = await openPage(partition)
  const asked = allow(partition)
  await run(page, code)
  // Polled, since the script returns before the navigation it set off has led to a question.
  await expect.poll(() => asked[0], PATIENCE).toMatchObject({ permission: "openExternal", externalUrl })
  // The refused navigation must leave the page's address as it was.
  expect(await run(page, "location.href")).toBe(`${server.origin}/`)
  page.close()
})

test("a redirect to another application is asked in the name of the site that redirects", async () => {
  const page = await openPage(partition)
  const asked = allow(partition)
  // Another name for the same server makes it a different site from the page. The expected `url`
  // is therefore that of the redirect, not that of the page which started it.
  const url = `${server.origin.replace("127.0.0.1", "localhost")}/to?meet://room`
  await run(page, `location = "${url}"`)
  await expect.poll(() => asked, PATIENCE).toMatchObject([{ url, externalUrl: "meet://room" }])
})

test("a server that wants to know who asks gets an answer from the session", async () => {
  // Answers `undefined` at first, which means no login: the page then shows what the server tells
  // strangers. The same mock gets a login further down.
  const signIn = vi.fn(async (): Promise<{ username: string; password: string } | undefined> => undefined)
  sessions.from(partition).handlers = { signIn }
  expect(await run(await openPage(partition, "/members"), "document.body.textContent")).toBe("Strangers see this")
  expect(signIn).toHaveBeenCalledWith(expect.objectContaining({ realm: "Members", host: "127.0.0.1", isProxy: false }))
  signIn.mockResolvedValue({ username: "ada", password: "secret" })
  expect(await run(await openPage(partition, "/members"), "document.body.textContent")).toBe("Welcome")
})

test("a certificate that doesn't verify is refused unless the user trusts it", async () => {
  const secure = await startServer(createCertificate())
  const page = await openPage(partition)
  const failures: Array<unknown> = []
  const started = vi.fn()
  let title: string | undefined
  page.on("event", (event) => {
    if (event._tag === "TitleChanged") title = event.title
    // Aborted loads are left out, so a navigation that is merely replaced doesn't count as a
    // failure.
    if (event._tag === "LoadFailed" && !event.aborted) failures.push(event)
    if (event._tag === "StartedNavigation") started()
  })
  await page.load(`${secure.origin}/`)
  await expect
    .poll(() => failures, PATIENCE)
    .toMatchObject([{ code: -202, description: "ERR_CERT_AUTHORITY_INVALID", mainFrame: true }])
  // Chromium tries most failed pages again after a second.
  await wait(1_500)
  // One navigation, no request at the server and the host as title: Chromium didn't try again by
  // itself, and nothing was sent over the refused connection.
  expect([started.mock.calls.length, secure.requests, title]).toEqual([1, [], new URL(secure.origin).host])

  const question = vi.fn(async () => true)
  sessions.certificates.question = question
  page.reload()
  await expect.poll(() => [page.url, page.title], PATIENCE).toEqual([`${secure.origin}/`, "Site"])
  // A SHA-256 hash has 32 bytes, which Base64 writes as 11 groups of 4 characters, 44 in all with
  // the padding.
  const fingerprint = expect.stringMatching(/^sha256\/.{44}$/)
  const error = "ERR_CERT_AUTHORITY_INVALID"
  expect(question).toHaveBeenCalledWith(
    { url: `${secure.origin}/`, error, fingerprint, mainFrame: true },
    expect.any(AbortSignal),
    pages.windowOf(page),
  )

  // Hands out the signal of a question that stays unanswered, so the test can see what becomes of
  // it when the page goes elsewhere.
  const asked = Promise.withResolvers<AbortSignal>()
  sessions.certificates.question = (_, signal) => {
    asked.resolve(signal)
    return new Promise(() => {})
  }
  // A connection of the first one would be used again.
  const other = await openPage(inMemory)
  void other.load(`${secure.origin}/`)
  // Copies the value at this moment, before the page leaves. The poll below compares it with the
  // signal's later value: false first, then true.
  const { aborted } = await asked.promise
  void other.load(`${server.origin}/`)
  await expect.poll(async () => [aborted, (await asked.promise).aborted], PATIENCE).toEqual([false, true])
  secure.close()
})

test("a certificate is read also where only Chromium or a proxy knows the server's name", async () => {
  const secure = await startServer(createCertificate())
  const { port } = new URL(secure.origin)
  // Whatever name the browser asks for, the tunnel leads to the one secure server. That makes a
  // name which resolves nowhere else reachable through this proxy.
  const proxy = createServer().on("connect", (_, socket) => {
    const server = connect(Number(port), "127.0.0.1", () => socket.write("HTTP/1.1 200 OK\r\n\r\n"))
    // `pipe` returns its target, so the chain carries both directions: from the server to the
    // browser and back.
    server.pipe(socket).pipe(server)
    // A socket's error that nobody listens for would be thrown in the test process, and
    // connections do break when the browser drops them.
    for (const side of [server, socket]) side.on("error", () => {})
  })
  await once(proxy.listen(0, "127.0.0.1"), "listening")
  // Set before Chromium is started anew, so that the new process gets it.
  vi.stubEnv("https_proxy", `127.0.0.1:${(proxy.address() as AddressInfo).port}`)
  await chromium.stop()
  await start()
  sessions.certificates.question = async () => true
  // Chromium takes names under "localhost" for the own machine without asking a name server. The
  // second name is left to the proxy.
  for (const address of [`https://shop.localhost:${port}/`, "https://known-to-the-proxy.test/"]) {
    const page = await openPage(partition, address)
    await expect.poll(() => [page.url, page.title], PATIENCE).toEqual([address, "Site"])
  }
  vi.unstubAllEnvs()
  proxy.closeAllConnections()
  proxy.close()
  secure.close()
})

test("logins last over a restart; what happened in memory is found nowhere on the disk", async () => {
  // A rare word that goes into an address, local storage, both kinds of cookie and a download's
  // address, so that one search of the disk covers them all.
  const secret = "pssst"
  const page = await openPage(inMemory, `/${secret}`)
  await run(page, `localStorage.${secret} = "${secret}"; document.cookie = "${secret}=1; max-age=1000"`)
  await run(page, `document.cookie = "${secret}-of-a-session=1"`)
  const arrived = nextDownload(inMemory)
  await click(page, `/file?${secret}`)
  expect((await arrived).end).toBe("Completed")
  await sessions.from(partition).setCookie(cookie({ name: "login" }))
  await run(await openPage(partition), `document.cookie = "session=1"`)
  // Window and browser are both closed before the search, so that whatever is written on the way
  // out is on the disk by then.
  await closeWindow()
  await chromium.stop()
  const filesWith = (text: string) => spawnSync("grep", ["-rla", text, join(folder, "profile")]).stdout.toString()
  // Shows that the search does find what was kept. Without it, the empty result on the next line
  // could also come from a search that finds nothing at all.
  expect(filesWith("login")).toContain("Cookies")
  expect(filesWith(secret)).toBe("")

  await start()
  expect(await namesOf(partition)).toEqual(["login", "session"])
  expect(await namesOf(inMemory)).toEqual([])
  await openPage(partition)
  // A cookie without an expiry belongs to the session. Bringing "session" back must not turn it
  // into a lasting one, so only "login" may remain after the filter.
  const lasting = (await sessions.from(partition).cookies()).filter(
    ({ expirationDate }) => expirationDate !== undefined,
  )
  expect([await namesOf(partition), lasting.map(({ name }) => name)]).toEqual([["login", "session"], ["login"]])
})

test("logins outlast Chromium as their site left them, and nothing comes back that was cleared", async () => {
  // A function, because `sessions` is replaced by each `start`; a session that was kept would
  // belong to the stopped browser.
  const session = () => sessions.from(partition)
  const values = async () => Object.fromEntries((await session().cookies()).map(({ name, value }) => [name, value]))
  // The id is part of both partitions' names, so an empty list at the end also means that the one
  // in memory left no file here.
  const copies = () => readdirSync(join(folder, "profile")).filter((name) => name.includes(inMemory))
  const copied = () => copies().map((name) => readFileSync(join(folder, "profile", name), "hex"))
  // Chromium gets no chance to save anything on its way out. It comes back by itself, without
  // `start`, so `sessions` stays valid; the listener is added before the kill so as not to miss
  // the event.
  const killChromium = async () => {
    const restarted = new Promise((resolve) => chromium.on("restarted", resolve))
    process.kill(chromium.processId!, "SIGKILL")
    await restarted
  }
  // Returns once the copy on the disk differs, so that what follows doesn't depend on when it is
  // written.
  const set = async (page: NativePage, ...cookies: ReadonlyArray<string>) => {
    for (const cookie of cookies) await run(page, `document.cookie = "${cookie}"`)
    const before = copied()
    await vi.waitFor(() => expect(copied()).not.toEqual(before), PATIENCE)
  }
  await run(await openPage(inMemory), `document.cookie = "secret=1"`)
  const page = await openPage(partition)
  await set(page, "login=1", "left=1", "changed=1")
  // The mask drops the bits for the kind of file. What remains says that the owner alone may read
  // and write the copy, which holds logins.
  expect(statSync(join(folder, "profile", copies()[0]!)).mode & 0o777).toBe(0o600)
  await set(page, "left=; max-age=0")
  await run(page, `document.cookie = "changed=2; max-age=1000"`)
  await chromium.stop()
  await start()
  expect(await values()).toEqual({ login: "1", changed: "2" })
  await killChromium()
  expect(await values()).toEqual({ login: "1", changed: "2" })
  await session().clearData()
  expect(copies()).toEqual([])
  // If the copy had outlived the clearing, this restart would bring the logins back.
  await killChromium()
  expect(await values()).toEqual({})
})

test("a partition whose pages are all closed keeps its logins, though there is no time to make a frame for it", async () => {
  await run(await openPage(partition), `document.cookie = "session=1"`)
  // A machine that was too busy to prepare the next page's frame makes none for a while.
  const isPrepared = async () => {
    for (const page of pages.all) page.close()
    await vi.waitUntil(() => pages.all.length === 0, PATIENCE)
    // Done once a frame is there though every page is closed. Otherwise it opens a page, which
    // gives another chance to prepare one, and `void` makes the result undefined, so the wait goes
    // round again after 500 milliseconds.
    return (await pages.frameIn(partition)) !== undefined || void (await openPage(partition))
  }
  await vi.waitUntil(isPrepared, { ...PATIENCE, interval: 500 })
  // From here on no new hidden frame can be opened, so closing the window has to make do with the
  // one already prepared.
  const opening = vi.spyOn(HiddenFrame, "open").mockRejectedValue(new Error("Too late"))
  // Restored even if closing fails, because the spy sits on a class that later tests use too.
  await closeWindow().finally(() => opening.mockRestore())
  await chromium.stop()
  await start()
  expect(await namesOf(partition)).toEqual(["session"])
})

test("a page shows the screen that was chosen, until it stops", async () => {
  await chromium.stop()
  // Chromium chooses the screen itself, since no user is there to do it.
  await start("--use-fake-ui-for-media-stream")
  const page = await openPage(partition)
  // Reports the kind of surface, whether the video got a picture with a width, and the track's
  // state after stopping it; or the error's name if sharing is refused.
  const share = `navigator.mediaDevices.getDisplayMedia({ video: true }).then(async (stream) => {
    const video = Object.assign(document.createElement("video"), { srcObject: stream, muted: true })
    await video.play()
    const [track] = stream.getTracks()
    const seen = [track.getSettings().displaySurface, video.videoWidth > 0]
    track.stop()
    return [...seen, track.readyState]
  }, ({ name }) => name)`
  // No handler is installed yet, so this shows that Chromium's automatic choice of a screen
  // doesn't replace the session's permission.
  expect(await run(page, share)).toBe("NotAllowedError")
  sessions.from(partition).handlers = {
    requestPermission: async ({ permission }) => permission === "display-capture",
  }
  expect(await run(page, share)).toEqual(["monitor", true, "ended"])
})

/** What the checks of sign-in pages look at. Gives everything that differs from a browser that no program drives. */
const findTampering = async (): Promise<ReadonlyArray<string>> => {
  // Everything here runs inside the page: the test sends the function's source text. It can't use
  // imports or variables of this module.
  const found: Array<string> = []
  // A new frame brings its own untouched set of built-ins. Its `toString` is used for both worlds,
  // so a changed one in the page couldn't cover up other changes.
  const fresh = document.body.appendChild(document.createElement("iframe"))
    .contentWindow as unknown as typeof globalThis
  for (const world of [globalThis, fresh]) {
    const globals = Object.values(Object.getOwnPropertyDescriptors(world)).map(({ value }) => value)
    // Searches the globals and their prototypes. `Object(at)` gives back the same value only for
    // objects and functions, so null, undefined and plain values drop out.
    const holders = [world, ...globals.flatMap((value) => [value, value?.prototype])].filter((at) => at === Object(at))
    for (const member of holders.flatMap((holder) => Object.values(Object.getOwnPropertyDescriptors(holder))))
      for (const part of [member.value, member.get, member.set].filter((part) => typeof part === "function")) {
        const text = fresh.Function.prototype.toString.call(part)
        // A proxy or a bound function has the text of a built-in one, but without its name.
        if (part.name && !/^function .+\(\) \{ \[native code\] \}$/.test(text)) found.push(`${part.name}: ${text}`)
      }
  }

  // Built-in functions called on the wrong object throw a TypeError of a known form. A replacement
  // would give itself away by other words or by its script's name in the stack.
  const misuses = [
    () => navigator.mediaDevices.enumerateDevices.call({}),
    () => navigator.mediaDevices.getUserMedia.call({}, { video: true }),
    () => navigator.permissions.query.call({}, { name: "camera" }),
    () => document.exitPictureInPicture.call({}),
    () => Reflect.get(Document.prototype, "pictureInPictureElement", {}),
  ]
  for (const misuse of misuses) {
    // The async wrapper turns a direct throw into a rejection, so both kinds end up in `error`. A
    // call that doesn't fail at all gives its result instead, which lacks the expected stack and
    // is reported.
    const error = await (async () => misuse())().catch((cause) => cause)
    if (!/^TypeError: .*Illegal invocation/.test(error?.stack) || /page\.js/.test(error.stack)) found.push(error?.stack)
  }
  const refusal = await document.exitPictureInPicture().catch((cause) => cause)
  if (!/Failed to execute/.test(refusal.stack) || /page\.js/.test(refusal.stack)) found.push(refusal.stack)
  // Those between the page's call and its own code.
  const callers = () => new Error().stack?.split("\n").slice(3, 6) ?? []
  // Converting the argument to a number calls `valueOf`, whose stack shows who stands between the
  // page and the browser. `push` returns the new length, so with nothing found the step is 0 + 99,
  // further than the history reaches, and the page stays.
  history.go({ valueOf: () => found.push(...callers().filter((at) => /eval|<anonymous>:/.test(at))) + 99 } as never)
  found.push(...["minimize", "setResizable"].filter((name) => name in globalThis))
  // The properties of a built-in status sit on its prototype, so any name found on the object
  // itself was added.
  found.push(...Object.getOwnPropertyNames(await navigator.permissions.query({ name: "notifications" })))
  return found
}

test("a page finds no function changed, and no reader of its console", async () => {
  const page = await openPage(partition)
  expect(await run(page, `(${findTampering})()`)).toEqual([])
  // Counts how often something lists the keys along the prototype chain, as a console does when it
  // prepares a preview of a logged object.
  await run(page, `reads = 0; bait = Object.create(new Proxy({}, { ownKeys: () => (reads++, []) }))`)
  // The final 1 matters: `run` waits for promises, and the endless loop's promise would never let
  // it return. Going through `postTask` gives other work in the page its turn between two
  // messages.
  await run(page, `logging = (async () => { for (;;) await scheduler.postTask(() => console.debug(bait)) })(); 1`)
  // The frame is the one that `findTampering` added. Running a script in it while the messages
  // pour out shows that the platform still works in the page without reading its console.
  expect(await runInFrame(page.frames[1]!, "parent === top && window !== top")).toBe(true)
  expect(await run(page, "reads")).toBe(0)
  page.close()
})
