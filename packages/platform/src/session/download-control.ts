import { fileURLToPath } from "node:url"
import type { DevTools, DevToolsSession } from "../devtools.ts"

const FOLDER = fileURLToPath(new URL("./download-control", import.meta.url))
const OPEN_TRIES = 500
const OPEN_PAUSE_MS = 20

/** Chromium pauses a download only for an extension: ours has a blank page from which its functions are called. */
export class DownloadControl {
  readonly #devtools: DevTools
  readonly #extension: Promise<{ id: string }>
  #page: Promise<DevToolsSession> | undefined

  constructor(devtools: DevTools) {
    this.#devtools = devtools
    this.#extension = devtools.browser.send<{ id: string }>("Extensions.loadUnpacked", { path: FOLDER })
    this.#extension.catch((cause: unknown) => console.error("Downloads can't be paused", cause))
  }

  /** `guid` is part of the name under which Chromium saves the download. */
  async run(action: "pause" | "resume", guid: string): Promise<void> {
    const page = await this.#opened()
    const { exceptionDetails } = await page.send("Runtime.evaluate", {
      expression: `chrome.downloads.search({ state: "in_progress" }).then((downloads) => {
        const found = downloads.find(({ filename }) => filename.includes(${JSON.stringify(guid)}))
        return found && chrome.downloads.${action}(found.id).catch(async (cause) => {
          // It may have ended meanwhile.
          if ((await chrome.downloads.search({ id: found.id, state: "in_progress" })).length > 0) throw cause
        })
      })`,
      awaitPromise: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  }

  /** A page that failed to open, or was ended, is opened anew. */
  #opened(): Promise<DevToolsSession> {
    if (this.#page) return this.#page
    const forget = () => {
      this.#page = undefined
    }
    this.#page = this.#open()
    this.#page.then((page) => page.closed).then(forget, forget)
    return this.#page
  }

  async #open(): Promise<DevToolsSession> {
    const { id } = await this.#extension
    const url = `chrome-extension://${id}/control.html`
    const { targetId } = await this.#devtools.browser.send("Target.createTarget", { url, hidden: true })
    const page = await this.#devtools.attach(targetId)
    for (let tries = 0; tries < OPEN_TRIES; tries++) {
      const { result } = await page.send("Runtime.evaluate", { expression: "typeof chrome.downloads" })
      if (result.value === "object") return page
      await new Promise((resolve) => setTimeout(resolve, OPEN_PAUSE_MS))
    }
    throw new Error("The downloads' extension did not open")
  }
}
