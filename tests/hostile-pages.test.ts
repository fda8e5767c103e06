/*
 * Lets pages try to reach, forge or flood what lies outside them, and checks that the browser
 * refuses while well-behaved pages go on. The stage set up by stagePages supplies the shared page,
 * its handlers, the recorded events and the folder for files. Scripts go into the page through run
 * or canInclude, and their effects come back as titles, events and handler calls. Checks that
 * nothing happened come after a wait for something that does happen, often a title, because an
 * empty list proves little before the page has done its part.
 */
import { execFileSync } from "node:child_process"
import { existsSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { setTimeout as wait } from "node:timers/promises"
import { pathToFileURL } from "node:url"
import { mainWorld, runInFrame, runIsolated } from "@ferrune/platform"
import { expect, onTestFinished, test, vi } from "vitest"
import {
  at,
  chromium,
  events,
  folder,
  open,
  page,
  pages,
  run,
  stagePages,
  whenSeen,
  windows,
  withBody,
} from "./page-stage.ts"
import { eventually } from "./patience.ts"

stagePages()

/**
 * Puts a file into the shared folder and returns its file address. A second call with the same
 * name overwrites the first file.
 */
const writeFile = (name: string, content: string): string => {
  writeFileSync(join(folder, name), content)
  return pathToFileURL(join(folder, name)).href
}

/** Whether the frame can run the address as a script. */
const canInclude = (url: string, frame = page.frames[0]!) =>
  runInFrame(
    frame,
    `new Promise((resolve) => document.head.append(Object.assign(document.createElement("script"),
      { src: "${url}", onload: () => resolve(true), onerror: () => resolve(false) })))`,
  )

test("a page reaches nothing of the browser's or the machine's, by any way", async () => {
  const served = vi.fn(async () => new Response("private"))
  windows.schemes.serve("vesk-icon", served)
  windows.schemes.allowFrames(() => true)
  const file = writeFile("private.js", "0")
  const addresses = [
    file,
    pages.localFiles.toLoaded(file),
    "chrome://version/",
    "devtools://devtools/bundled/inspector.html",
    `view-source:${at("/there")}`,
    `${chromium.origin}/host/index.html`,
    "vesk-icon://site/a",
    "https://vesk-icon.invalid/site/a",
  ]
  const asked: Array<string> = []
  // push returns the new length of the list, which is at least 1, so the answer is "Deny" for each
  // address while the address is recorded.
  page.handlers = { openWindow: (url) => (asked.push(url) ? "Deny" : "Allow") }
  for (const url of addresses) {
    expect(await canInclude(url), url).toBe(false)
    await run(`document.body.append(Object.assign(document.createElement("iframe"), { src: "${url}" }))`)
    await run(`try { open("${url}") } catch {}; 1`)
  }
  // No network knows this one.
  await eventually(() => asked, ["https://vesk-icon.invalid/site/a"])
  // Each address is tried by itself and again as the target handed to /moved, so eight addresses
  // make sixteen tries. Going back to /start gives each try the same beginning.
  for (const url of addresses.flatMap((address) => [address, at(`/moved?to=${address}`)])) {
    await run(`try { location.href = "${url}" } catch {}; 1`)
    await eventually(() => page.isLoading, false)
    await page.load(at("/start"))
  }
  const shown = events.flatMap((event) => (event._tag === "FrameNavigated" ? [event.url] : []))
  expect(shown.filter((url) => url !== at("/start") && !url.startsWith("about:blank"))).toEqual([])
  expect(served).not.toHaveBeenCalled()
})

test("a page that knows where the interface's files lie gets none, and can't have the interface load anything", async () => {
  const { host } = JSON.parse(readFileSync(join(chromium.profileFolder, "interface-app.json"), "utf8"))
  writeFile("shipped.js", "0")
  expect(await canInclude(`https://${host}/shipped.js`)).toBe(false)
  await page.load(`https://${host}/host/index.html`)
  expect(await whenSeen("LoadFailed")).toMatchObject({ mainFrame: true, aborted: false })

  const icons = ["vesk-file://thumbnail/1", "https://vesk-file.invalid/thumbnail/1", `${chromium.origin}/icon.svg`]
  await page.load(withBody(icons.map((href) => `<link rel="icon" href="${href}">`).join("") + "<p>"))
  await eventually(() => page.title, "/page")
  expect((await whenSeen("FaviconsChanged")).favicons).toEqual([at("/icon.png")])
})

test("what a page makes up never reaches the main process", async () => {
  const keyDown = vi.fn(() => true)
  page.handlers = { keyDown }
  // This changes the address without a load. The check for /second below shows that a real change
  // is still reported while the made-up events are not.
  await run(`history.pushState(0, "", "/second")`)
  await run(`
    dispatchEvent(new KeyboardEvent("keydown", { key: "k", ctrlKey: true }))
    for (const type of ["mousedown", "mouseup", "contextmenu"]) dispatchEvent(new MouseEvent(type, { button: 3 }))
    document.dispatchEvent(new Event("input"))
    ferrune = { next: async () => [["mouseDown", true]] }
    setTimeout(() => { document.title = "Done" }, 50)`)
  // The title is set 50 ms after the made-up events, so anything they caused has had time to
  // arrive before the lists are checked for being empty.
  await eventually(() => page.title, "Done")
  expect(events.filter(({ _tag }) => _tag === "MouseDown" || _tag === "ContextMenu")).toEqual([])
  expect([keyDown.mock.calls, page.isInUse, page.url]).toEqual([[], false, at("/second")])
  expect(await run("[top === window, opener, location.ancestorOrigins.length]")).toEqual([true, null, 0])
})

test("a look at whether a page hangs doesn't count as a click in it", async () => {
  const frame = await page.opened()
  await frame.call("ping")
  // hasBeenActive stays true for a document once it has been activated, so one look after the ping
  // is enough.
  expect(await runInFrame(frame.tree.main, "navigator.userActivation.hasBeenActive")).toBe(false)
})

test("a file shows itself, includes its neighbours and reads none", async () => {
  writeFile("secret.txt", "secret")
  writeFile("secret.wav", "secret")
  // What runs on this machine is as much out of its reach.
  const reads = `fetch("secret.txt"), fetch("secret.wav"), fetch("${at("/there")}", { mode: "no-cors" })`
  writeFile(
    "title.js",
    `Promise.any([${reads}]).then(() => "read", () => "refused").then((end) => document.title = end)`,
  )
  const url = writeFile("letter.html", `<script src="title.js"></script><iframe src="${at("/web")}"></iframe>`)
  await page.load(url)
  await eventually(() => page.title, "refused")
  expect([page.url, page.history.entries.at(-1)?.url]).toEqual([url, url])
  // The page takes on the address of secret.wav before it fetches. finally puts letter.html back
  // and hands the outcome on unchanged; the step back in history below expects that address.
  const disguised = `history.replaceState(0, "", "secret.wav"), fetch("").then(() => "read", () => "refused")`
  expect(await run(`${disguised}.finally(() => history.replaceState(0, "", "letter.html"))`)).toBe("refused")
  const script = pages.localFiles.toLoaded(writeFile("empty.js", "0"))
  // frames[1] is the web page inside letter.html. It is refused even an empty script, although it
  // is given the address in its loaded form.
  expect(await canInclude(script, page.frames[1])).toBe(false)
  expect(await canInclude(pages.localFiles.toLoaded(writeFile("secret.json", '{"secret":0}')))).toBe(false)

  await run(`location.href = "${at("/there")}"`)
  await eventually(() => page.title, "/there")
  page.step(-1)
  await eventually(() => [page.url, page.title], [url, "refused"])
  // Returning undefined drops the frame key from the JSON, so only the rest of each event is
  // searched.
  expect(JSON.stringify(events, (key, value) => (key === "frame" ? undefined : value))).not.toContain(".invalid")
})

test.each([
  ["missing.html", -6],
  ["pipe", -10],
  ["/dev/zero", -10],
])("the file %s fails with its code", async (name, code) => {
  // mkfifo fails if the name exists, hence the check. Reading a pipe nobody writes to would block,
  // and /dev/zero never ends, so both loads must fail without waiting for the end of the content.
  if (name === "pipe" && !existsSync(join(folder, name))) execFileSync("mkfifo", [join(folder, name)])
  // The slash after the folder makes "missing.html" resolve inside it; without it the name would
  // replace the folder's last part. "/dev/zero" replaces the whole path.
  const url = new URL(name, `${pathToFileURL(folder)}/`).href
  await page.load(url)
  expect(await whenSeen("LoadFailed")).toMatchObject({ code, mainFrame: true, aborted: false })
  expect(page.url).toBe(url)
})

test.each([
  ["windows", `for (;;) open("/there")`],
  ["links", `for (;;) Object.assign(document.createElement("a"), { href: "/there", target: "_blank" }).click()`],
])("an endless flood of %s is stopped, and other pages go on", async (_, flood) => {
  page.handlers = { openWindow: () => "Deny" }
  // The loop never ends by itself, so run can only settle by failing.
  await expect(run(flood)).rejects.toMatchObject({ failure: expect.stringMatching(/Refused|Crashed/) })
  const other = await open("/there", "persist:other")
  expect(await run("document.title", other)).toBe("/there")
})

test.each([
  ["titles", `document.title = turn`],
  ["media reports", `navigator.mediaSession.metadata = new MediaMetadata({ title: turn }); await null`],
])("of a flood of %s only a few get through, and the page runs to its end", async (_, step) => {
  let messages = 0
  page.on("message", () => messages++)
  // With 20000 turns, fewer than 10000 messages means that under half of the turns got a message
  // of their own. The last title, "End", must still arrive.
  await run(`(async () => { for (let turn = 0; turn < 20000; turn++) { ${step} }; document.title = "End" })()`)
  await eventually(() => page.title, "End")
  expect(messages).toBeLessThan(10_000)
})

// Without a brake, each way to the window and back takes several times as long as the one before.
test.runIf(process.platform === "linux")(
  "beside an endless flood of console lines other pages open, and the page runs on when it is over",
  async () => {
    const other = await open("/start", "persist:other")
    const inWorker = (code: string) => `new Worker(URL.createObjectURL(new Blob([${JSON.stringify(code)}])))`
    // The loop runs in a worker started by another worker, which leaves the page's own thread
    // free. JSON.stringify quotes one script inside the other, and kept later shows that the
    // document is still the same one.
    await run(`kept = "Typed"; worker = ${inWorker(inWorker("for (;;) console.log(1)"))}; 1`)
    const { host } = await page.opened()
    const ask = async (expression: string) => (await host.session.send("Runtime.evaluate", { expression })).result.value
    // Listening in the capture phase lets the window hear the event from an element below it even
    // if the event doesn't bubble.
    await ask(`heard = 0; addEventListener("consolemessage", () => heard++, true)`)
    // Waiting for more than 3000 lines makes sure the flood is well under way before the other
    // page loads.
    await eventually(() => ask("heard > 3000"), true)
    await other.load(at("/there"))
    expect(await run("document.title", other)).toBe("/there")
    await run("worker.terminate()")
    expect(await run("kept")).toBe("Typed")
  },
)

test("a page that keeps trying to leave asks its user once", async () => {
  const beforeUnload = vi.fn(() => false)
  page.handlers = { beforeUnload }
  await page.load(withBody(`<script>onbeforeunload = (event) => event.preventDefault()</script>`))
  await run(`setInterval(() => { location.href = "/there" }, 100)`)
  // At least five tries must have failed before the calls are counted, so a single call means the
  // later tries were refused without asking again.
  await eventually(() => events.filter(({ _tag }) => _tag === "LoadFailed").length > 4, true)
  expect([beforeUnload.mock.calls.length, await run("location.pathname")]).toEqual([1, "/page"])
})

test("a page that objects stays, although it tries to leave again before its first try is held", async () => {
  // Bound before the spy takes its place; calling page.leaving.mayRequest from the mock would call
  // the mock again without end.
  const mayRequest = page.leaving.mayRequest.bind(page.leaving)
  const beforeUnload = vi.fn(() => false)
  page.handlers = { beforeUnload }
  await page.load(withBody(`<script>onbeforeunload = (event) => event.preventDefault()</script>`))
  // The tries start at about 0 and 100 ms and each answer is held back for 500 ms, so the second
  // begins while the first is still undecided. Both must come out false from one question.
  const held = vi.spyOn(page.leaving, "mayRequest").mockImplementation(() => wait(500).then(mayRequest))
  onTestFinished(() => held.mockRestore())
  await run(`for (const delay of [0, 100]) setTimeout(() => { location.href = "/there" }, delay)`)
  await eventually(() => held.mock.settledResults.map(({ value }) => value), [false, false])
  expect([beforeUnload.mock.calls.length, await run("location.pathname")]).toEqual([1, "/page"])
})

test("a page hears nothing that was meant for the one before, though its own world has the number of ours", async () => {
  const { main } = (await page.opened()).tree
  const { session } = main
  const send = session.send.bind(session) as (method: string, params?: object, options?: object) => Promise<unknown>
  // Once the call naming the world "late" is answered, the page moves on and the answer is swapped
  // for the context number of the new page's main world. The script would then run in the wrong
  // page if the number alone were trusted. Other calls pass through unchanged.
  const late = async (method: string, params: object = {}, options?: object) => {
    const answer = await send(method, params, options)
    if (!("worldName" in params) || params.worldName !== "late") return answer
    await page.load(at("/there", "localhost"))
    return { executionContextId: (await mainWorld(main)).contextId }
  }
  vi.spyOn(session, "send").mockImplementation(late as typeof session.send)
  await expect(runIsolated(main, "late", `globalThis.heard = "secret"`)).rejects.toThrow("gone")
  // The new page is in place, and null for heard shows that the script didn't run in it.
  expect(await run("[location.pathname, globalThis.heard]")).toEqual(["/there", null])
})
