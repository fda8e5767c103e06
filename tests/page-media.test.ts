/*
 * Checks the media script against real videos in a headless Chromium: what it pauses, what it
 * later resumes, and which video it picks when it remembers nothing. Functions written here are
 * sent to the page as source text, and their results come back as plain values. Chromium, its
 * window and the page are made once by `setUp` and held in the variables of this file, so what one
 * test leaves in the page matters to the next.
 */
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { type Chromium, type NativePage, Pages, startChromium, Windows } from "@ferrune/platform"
import { callOf } from "@ferrune/platform/script-call"
import { expect, test } from "vitest"
import { MEDIA_SCRIPT } from "../apps/shell/src/features/media/document-scripts.ts"
import { share } from "./share.ts"

const FILL = { x: 0, y: 0, width: 800, height: 600 }

/** Adds a video of that size that plays with sound, as far as the page can tell. */
const addVideo = async (id: string, width: number, height: number): Promise<void> => {
  const canvas = Object.assign(document.createElement("canvas"), { width, height })
  canvas.getContext("2d")?.fillRect(0, 0, width, height)
  const video = Object.assign(document.createElement("video"), { id, srcObject: canvas.captureStream(30) })
  document.body.append(video)
  // `play` is awaited, so the video counts as playing once `run` returns.
  await video.play()
}

const playing = () => [...document.querySelectorAll("video")].filter((video) => !video.paused).map(({ id }) => id)

let folder: string
let chromium: Chromium
let page: NativePage

const evaluate = async (expression: string) => {
  // The user gesture lets a video with sound start, and `awaitPromise` waits for functions such as
  // `addVideo`.
  const { result, exceptionDetails } = await page.frame!.session.send("Runtime.evaluate", {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  })
  // An exception comes back as its text, which then shows up in the failing comparison.
  return exceptionDetails?.exception?.description ?? result.value
}

/**
 * The function loses its surroundings on the way: it may use only its arguments, which must
 * survive JSON, and the page's globals.
 */
const run = <Values extends ReadonlyArray<unknown>>(script: (...values: Values) => unknown, ...values: Values) =>
  evaluate(`(${script})(...${JSON.stringify(values)})`)

const ask = (name: "pauseAudible" | "playPaused" | "playStarted") => evaluate(callOf(MEDIA_SCRIPT, name))

const setUp = async () => {
  folder = mkdtempSync(join(tmpdir(), "ferrune-media-"))
  chromium = await startChromium({ profileFolder: join(folder, "profile"), interfaceFiles: folder, headless: true })
  const windows = new Windows(chromium)
  const window = windows.createWindow(FILL)
  window.show()
  page = new Pages(windows).create("persist:media")
  page.view.setBounds(FILL)
  window.addView(page.view)
  await page.load("data:text/html,<body>")
}

const tearDown = async () => {
  // Chromium has its profile in the folder, so it must have stopped before that is removed.
  await chromium.stop()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
}
share(setUp, tearDown)

test("what was paused plays on, and nothing else", async () => {
  for (const name of ["pauseAudible", "playPaused", "playStarted"] as const) expect(await ask(name)).toBe("None")
  for (const id of ["one", "removed", "muted", "stopped"]) await run(addVideo, id, 100, 100)
  await run(() => {
    document.querySelector<HTMLVideoElement>("#muted")!.muted = true
    document.querySelector<HTMLVideoElement>("#stopped")!.pause()
  })
  // "muted" makes no sound and plays on; "stopped" was already paused, so it must not be
  // remembered as paused by this call.
  expect([await ask("pauseAudible"), await run(playing)]).toEqual(["Paused", ["muted"]])
  await run(() => document.querySelector("#removed")!.remove())
  expect([await ask("playPaused"), await run(playing)]).toEqual(["Played", ["one", "muted"]])
  // The memory is used up by the first `playPaused`.
  expect([await ask("playPaused"), await run(playing)]).toEqual(["None", ["one", "muted"]])
})

test("without a memory of what was paused, the largest video that was begun plays", async () => {
  await run(() => document.body.replaceChildren())
  for (const [id, width] of [
    ["small", 50],
    ["large", 300],
    ["larger", 400],
  ] as const)
    await run(addVideo, id, width, 50)
  // The page pauses these itself, so `pauseAudible` has nothing to remember.
  await run(() => {
    for (const video of document.querySelectorAll("video")) video.pause()
    // The largest one gives way to a video that is wider still, but has never begun. That leaves
    // "large", 300 wide, to win over "small" with 50.
    document.querySelector("#larger")!.replaceWith(Object.assign(document.createElement("video"), { width: 999 }))
  })
  expect([await ask("playStarted"), await run(playing)]).toEqual(["Played", ["large"]])
})
