/*
 * Checks in a running Chromium how pages come by their frames: which process a page ends up in,
 * when a frame for the next page is made, and what happens when making one crashes, hangs or is
 * given up. A page is created for a partition, its view is added to the first window, and what
 * DevTools then reports about targets and processes is compared with what was there before. Spies
 * on `attach` and on `ControlledFrame` provoke the failures. The tests share one browser and one
 * window, so those that depend on a fresh partition name their own.
 */
import { randomUUID } from "node:crypto"
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { setTimeout as wait } from "node:timers/promises"
import { DevToolsError, processIdOf } from "@ferrune/platform"
import { expect, onTestFinished, test, vi } from "vitest"
import { ControlledFrame } from "../packages/platform/src/page/frames/controlled-frame.ts"
import { HiddenFrame } from "../packages/platform/src/session/hidden-frame.ts"
import { at, chromium, FILL, open, page, pages, requests, run, stagePages, windows, withBody } from "./page-stage.ts"
import { eventually, PATIENCE, PAUSING } from "./patience.ts"

stagePages()

/**
 * Counts frames of every partition, so callers compare two counts or filter by URL instead of
 * expecting a fixed number.
 */
const framesThere = async () =>
  (await chromium.devtools.browser.send("Target.getTargets", { filter: [{ type: "webview" }] })).targetInfos

/** Whether a frame that isn't a spare one shows no page yet. */
const isBeginning = ({ url }: { readonly url: string }) => /^https?:\/\/[\da-f-]{36}\./.test(url)

/** Opens a page once a spare frame waits; gives the process that the frame had before, and the page's. */
const openInSpare = async (host: string) => {
  // A spare frame shows as attached with an empty URL. Without this wait the page could come
  // before any spare one, and its process would prove nothing.
  await eventually(async () => (await framesThere()).some(({ url, attached }) => attached && url === ""), true)
  const opened = pages.create("persist:test")
  opened.view.setBounds(FILL)
  windows.all[0]?.addView(opened.view)
  const { tree } = await opened.opened()
  const process = () => vi.waitUntil(() => processIdOf(tree), PATIENCE)
  // Has to be read before the load, as a navigation may move the frame to another process.
  const before = await process()
  await opened.load(at("/page", host))
  return { opened, before, after: await process() }
}

/** On a busy machine a spare frame may lose its process, and is then only slower. */
const openWarm = (host: string) =>
  vi.waitFor(async () => {
    const found = await openInSpare(host)
    // The failed expectation below makes `waitFor` try again with a new page, so this one is
    // closed first; otherwise each try would leave one in the window.
    if (found.after !== found.before) found.opened.close()
    expect(found.after).toBe(found.before)
    return found
  }, PATIENCE)

test("a new page takes the process that waited for it, and no other site gets that process", async () => {
  const first = await openWarm("one.localhost")
  const second = await openWarm("two.localhost")
  // Both pages ask for the same path, hence the sets: any other path would mean that a spare frame
  // had sent a request of its own.
  expect(new Set(requests)).toEqual(new Set(["/page"]))
  const traces = `[opener, name, document.referrer, JSON.stringify(navigator.userAgentData.brands).includes("Frame")]`
  expect(await run(traces, first.opened)).toEqual([null, "", "", false])

  // The second page leaves two.localhost for a third site and has to leave that site's process
  // too.
  await second.opened.load(at("/page", "three.localhost"))
  const processes = [page, first.opened, second.opened].map(({ frame }) =>
    vi.waitUntil(() => frame && processIdOf(frame.tree), PATIENCE),
  )
  // The four are the stage's page, the first page, the second page now, and the process that the
  // second one had on two.localhost. A reused process would make the set smaller.
  expect(new Set([...(await Promise.all(processes)), second.after]).size).toBe(4)
})

const renderers = async () => {
  const { processInfo } = await chromium.devtools.browser.send("SystemInfo.getProcessInfo")
  return processInfo.filter(({ type }) => type === "renderer").map(({ id }) => id)
}

test("a partition's first page gets the process that its frame began in, and no server hears of the blank one", async () => {
  const heard: Array<string | undefined> = []
  // Holds the answer back, so that the processes can be listed while the page's request is still
  // open.
  const released = Promise.withResolvers<void>()
  const server = createServer(async ({ headers }, response) => {
    heard.push(headers.host)
    await released.promise
    // The `data:` icon keeps Chromium from asking for a favicon, which would add a second entry to
    // `heard`.
    response.setHeader("content-type", "text/html").end(`<title>Here</title><link rel="icon" href="data:,">`)
  })
  await once(server.listen(0, "127.0.0.1"), "listening")
  const host = `first.localhost:${(server.address() as AddressInfo).port}`
  const first = pages.create("persist:first", true)
  first.view.setBounds(FILL)
  // Not awaited yet: the server answers only after `released.resolve()`, so waiting here would
  // never end.
  const loaded = first.load(`http://${host}/`)
  windows.all[0]?.addView(first.view)

  await eventually(() => heard.length, 1)
  // Taken after the request arrived and before its answer, so a process that is started only for
  // the answer would be missing from this list.
  const before = await renderers()
  released.resolve()
  await loaded
  expect(before).toContain(await vi.waitUntil(() => first.frame && processIdOf(first.frame.tree), PATIENCE))
  expect(await run("[document.title, document.referrer, history.length]", first)).toEqual(["Here", "", 1])
  expect(first.history.entries.map(({ url }) => url)).toEqual([`http://${host}/`])
  // Leaves time for a stray request; `heard` must still hold just the one host afterwards.
  await wait(500)
  expect(heard).toEqual([host])
  first.close()
  server.close()
})

test("a partition's first page opens also where its host has no subdomains", async () => {
  // A frame that is beginning has a UUID as a subdomain in its URL, which can't be put before an
  // IP address.
  for (const host of ["[fd00::a]", "[::1]:1", "127.0.0.1:1", "*.test"]) {
    const first = pages.create(`persist:${host}`, true)
    first.view.setBounds(FILL)
    void first.load(`http://${host}/`)
    windows.all[0]?.addView(first.view)
    await first.opened()
    first.close()
  }
})

test("a link of another site leads to the passage that it names, whatever else the partition shows", async () => {
  const partition = "persist:passages"
  // The tall block puts the text some 5000 pixels down, so only a jump to the passage scrolls
  // beyond 1000.
  const article = `${withBody(`<div style="height: 5000px"></div>Here it is`, "/article", "article.localhost")}#:~:text=Here`
  const readers = await Promise.all(
    ["one", "two"].map(async (site) => {
      const reader = pages.create(partition)
      reader.view.setBounds(FILL)
      windows.all[0]?.addView(reader.view)
      await reader.load(at("/page", `${site}.localhost`))
      return reader
    }),
  )
  // Stays open in the same partition while both readers follow the link, so the passage has to be
  // found with other pages around.
  const hidden = await HiddenFrame.open(pages, windows.all[0]!.host!, partition)
  onTestFinished(() => hidden.close())
  for (const reader of readers) {
    // While the next page's frame is made, for some 60 ms, a link still leads to the top.
    await wait(1_000)
    await run(`location.href = "${article}"`, reader)
    // Joins path and boolean into one string, so "/articletrue" means both that the article is
    // there and that it has scrolled.
    await eventually(() => run("location.pathname + (scrollY > 1000)", reader), "/articletrue")
    reader.close()
  }
})

/** Gives how many more frames there are while a page loads, and soon after it. */
const framesMadeBy = async (partition: string) => {
  const slow = pages.create(partition)
  slow.view.setBounds(FILL)
  windows.all[0]?.addView(slow.view)
  await slow.opened()
  // Counted once the page has its own frame, so that this one isn't taken for an additional one.
  const { length: before } = await framesThere()
  const loaded = slow.load(withBody(`<img src="/late">`))
  await wait(1_500)
  // `isLoading` is read before the frames are counted. If it is false, the page loaded too early
  // and the try says nothing about frames made during a load.
  const [isLoading, { length: during }] = [slow.isLoading, await framesThere()]
  await loaded
  await wait(1_000)
  const { length: after } = await framesThere()
  slow.close()
  return [isLoading, during - before, after - before]
}

test("a frame is made ready for the next page once this one has loaded, and not before", async () => {
  // A machine that was too busy to make one makes none for a while.
  let tries = 0
  // Expects the page to be loading still, no new frame by then, and one more after the load. Each
  // try takes a new partition, as an earlier one may already have its spare frame.
  await eventually(() => framesMadeBy(`persist:slow-${tries++}`), [true, 0, 1])
})

test("frames that are given up while they are made leave their window alone", async () => {
  const host = windows.all[0]?.host
  // Gives up sixteen frames, after 0, 25 and so on up to 375 ms, to meet different stages of their
  // making.
  for (let delay = 0; delay < 400; delay += 25) {
    const frame = randomUUID()
    const args = { frame, partition: "persist:test", blank: "about:blank" }
    // The call may fail because its frame is given up, and an unhandled rejection would fail the
    // test run.
    void host?.call("pages.create", args).catch(() => {})
    await wait(delay)
    host?.tell("pages.abandon", { frame })
  }
  expect(await run("document.title")).toBe("/start")
  expect(windows.all[0]?.host).toBe(host)
})

const secondsToOpen = async (partition: string) => {
  const since = performance.now()
  await open("/there", partition)
  return (performance.now() - since) / 1_000
}

test("a page whose frame crashes while it is made gets another at once", async () => {
  const { devtools } = chromium
  // Bound before the spy replaces it; the mock would otherwise call itself.
  const attach = devtools.attach.bind(devtools)
  let hasCrashed = false
  const attaching = vi.spyOn(devtools, "attach").mockImplementation(async (targetId) => {
    const { targetInfo } = await devtools.browser.send("Target.getTargetInfo", { targetId })
    const session = await attach(targetId)
    if (hasCrashed || !isBeginning(targetInfo)) return session
    // Set before the crash is sent, so that only the first frame is hit and the one that replaces
    // it can live.
    hasCrashed = true
    // A crashed page can't answer the command, so the short timeout and the `catch` let the
    // attaching go on with a dead session.
    await session.send("Page.crash", {}, { timeout: 1_000 }).catch(() => {})
    return session
  })
  expect(await secondsToOpen("persist:crashing").finally(() => attaching.mockRestore())).toBeLessThan(40)
  // Without a crash the time limit above would be met for the wrong reason.
  expect(hasCrashed).toBe(true)
})

test("no page waits long for a spare frame that is never ready", async () => {
  const { createWarm } = ControlledFrame
  let isHanging = false
  const making = vi.spyOn(ControlledFrame, "createWarm").mockImplementation((host, partition, around) => {
    if (partition !== "persist:hanging") return createWarm(host, partition, around)
    isHanging = true
    return new Promise(() => {})
  })
  // A machine that was too busy to make one makes none for a while.
  await vi.waitUntil(async () => isHanging || void (await open("/there", "persist:hanging")), PAUSING)
  // Restoring leaves the promise that was already handed out pending, so the next page still meets
  // a spare frame that never comes.
  making.mockRestore()
  expect(await secondsToOpen("persist:hanging")).toBeLessThan(40)
  expect(await secondsToOpen("persist:hanging")).toBeLessThan(40)
})

test("pages that close before they have a frame keep no other one waiting", async () => {
  const openHidden = () => {
    const hidden = pages.create("persist:closed")
    hidden.view.setVisible(false)
    windows.all[0]?.addView(hidden.view)
    return hidden
  }
  const creating = vi.spyOn(ControlledFrame, "create")
  const closed = Array.from({ length: 20 }, openHidden)
  await vi.waitUntil(() => creating.mock.calls.length > 0, PATIENCE)
  // Asks for its frame while the twenty others are still open, and so comes after them.
  const last = openHidden()
  for (const hidden of closed) hidden.close()
  // With three made at a time, the fourth call is the last page's; more would mean that closed
  // pages still got their turn.
  await last.opened()
  // Three are made at a time.
  expect(creating.mock.calls.length).toBeLessThanOrEqual(4)
  creating.mockRestore()
  const blank = async () => (await framesThere()).filter(isBeginning)
  // The last page loads nothing, so its frame still has its first URL, and it must be the only
  // such frame left.
  await eventually(async () => (await blank()).map(({ targetId }) => targetId), [last.frame?.targetId])
})

test("a page whose frame took too long gets another, and the first one goes", async () => {
  const { devtools } = chromium
  const attach = devtools.attach.bind(devtools)
  let slow: string | undefined
  const attaching = vi.spyOn(devtools, "attach").mockImplementation(async (targetId) => {
    const { targetInfo } = await devtools.browser.send("Target.getTargetInfo", { targetId })
    if (slow !== undefined || !isBeginning(targetInfo)) return attach(targetId)
    // Remembers the one frame whose attaching fails; later ones are attached as usual.
    slow = targetId
    throw new DevToolsError("Target.attachToTarget", "TimedOut", "No answer")
  })
  const opened = await open("/there", "persist:overloaded").finally(() => attaching.mockRestore())
  // The second value proves that a frame did time out, as `slow` would otherwise be undefined.
  expect([await run("document.title", opened), slow]).toEqual(["/there", expect.any(String)])
  const targets = async () => (await devtools.browser.send("Target.getTargets")).targetInfos
  await eventually(async () => (await targets()).some(({ targetId }) => targetId === slow), false)
})
