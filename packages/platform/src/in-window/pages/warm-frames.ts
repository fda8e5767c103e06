import { loadedDocuments } from "../documents.ts"
import { register } from "../registry.ts"
import {
  type ControlledFrame,
  createElement,
  expectKept,
  finishing,
  hearRequests,
  leave,
  loadBlank,
  type NewWindow,
  prepareRoots,
  removeFrame,
} from "./pages.ts"
import { mayAnswer } from "./questions.ts"

/**
 * A frame that has never navigated has a running process that belongs to no site yet, and its first page gets that process
 * instead of waiting for a new one. Chromium then locks it to the page's site like any other. Only a window that is
 * opened without an opener starts out so: every other frame starts in the process of its partition's oldest one.
 */

/** Chromium drops a navigation to an unknown scheme before it chooses a process. */
const OPEN_WINDOW = 'open("none:", "", "noopener")'

const openWindow = (opener: ControlledFrame): Promise<NewWindow> =>
  new Promise((resolve, reject) => {
    opener.addEventListener("newwindow", (event) => {
      if (mayAnswer(opener, event)) event.preventDefault()
      resolve((event as Event & { window: NewWindow }).window)
    })
    opener.executeScript({ code: OPEN_WINDOW }).catch(reject)
  })

/**
 * Chromium would send the window to about:blank once it is attached, unless its opener is gone by then; an opener that
 * goes sooner takes the window with it. While a content script loads, attaching halts between the two, and this
 * one loads until it is fetched again.
 */
const attachUnloaded = async (window: NewWindow, opener: ControlledFrame, element: ControlledFrame): Promise<void> => {
  const file = `/held/${crypto.randomUUID()}.js`
  const halt = opener.addContentScripts([
    { name: "held", urlPatterns: ["https://none.invalid/*"], js: { files: [file] } },
  ])
  window.attach(element)
  opener.remove()
  // After the end of Chromium's network process only documents that loaded since then get files.
  const { fetch } = loadedDocuments()[0]?.defaultView ?? globalThis
  // A request whose answer nobody reads stays open.
  await Promise.all([halt, fetch(`${file}?release`).then((answer) => answer.text())])
}

const openers = new Map<string, ControlledFrame>()

const createOpener = async ({ frame, partition }: { frame: string; partition: string }): Promise<void> => {
  const opener = document.createElement("controlledframe") as ControlledFrame
  opener.classList.add("view")
  openers.set(frame, opener)
  await loadBlank(opener, `about:blank?${frame}`, partition)
}

const createWarmFrame = async ({ frame, deniedUrl }: { frame: string; deniedUrl: string }): Promise<void> => {
  const opener = openers.get(frame)
  if (opener === undefined) throw new Error(`There is no opener for frame ${frame}`)
  expectKept(opener)
  const window = await openWindow(opener)
  expectKept(opener)
  const element = createElement(frame)
  hearRequests({ frame })
  document.body.append(element)
  await attachUnloaded(window, opener, element)
  openers.delete(frame)
  expectKept(element)
  // The next call ends the window's renderer unless there is a page, which this one proves.
  await element.getZoom()
  expectKept(element)
  element.setClientHintsUABrandEnabled(false)
  // The protocol reaches the frame only after a navigation has ended. One that is denied in time leaves the process free.
  const denied = new Promise((resolve) => element.addEventListener("loadabort", resolve, { once: true }))
  element.src = deniedUrl
  await denied
  expectKept(element)
  await prepareRoots(element)
}

const abandon = ({ frame }: { frame: string }): void => {
  openers.get(frame)?.remove()
  openers.delete(frame)
  removeFrame({ frame })
}

export const functions = register({
  "pages.createOpener": finishing(createOpener),
  "pages.createWarm": finishing(createWarmFrame),
  "pages.abandon": abandon,
  /** The user will never see what is still being made, and on a busy machine that takes seconds. */
  "pages.finish": () => leave().forEach((frame) => abandon({ frame })),
})
