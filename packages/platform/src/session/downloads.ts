/*
 * Turns the browser's download events into `NativeDownload` objects, one for each guid while it
 * runs. `watch` prepares the folder and listens, `#begin` creates and announces a download, and
 * `#progress` passes on the counts until a final state takes it out of the map. What still runs
 * when the browser's connection closes is failed.
 */
import { mkdirSync, rmSync } from "node:fs"
import { rm } from "node:fs/promises"
import { join } from "node:path"
import type { Protocol } from "devtools-protocol"
import type { DevTools } from "../devtools.ts"
import type { NativePage } from "../page/page.ts"
import { NativeDownload } from "./download.ts"
import { controlDownload } from "./download-control.ts"

export interface DownloadOrigin {
  readonly page?: NativePage
  /** The listener that takes the download says where it goes before this returns. */
  readonly announce: (download: NativeDownload) => void
}

/** Every file that Chromium is saving. */
export class Downloads {
  readonly #folder: string
  readonly #originOf: (frameId: string) => DownloadOrigin | undefined
  readonly #running = new Map<string, NativeDownload>()

  /** `folder` holds the files on their way, and nothing else. */
  constructor(folder: string, originOf: (frameId: string) => DownloadOrigin | undefined) {
    this.#folder = folder
    this.#originOf = originOf
  }

  /** Takes over the downloads of a newly started Chromium. */
  async watch(devtools: DevTools): Promise<void> {
    // Leftovers of an earlier run go before the browser is told to save here.
    rmSync(this.#folder, { recursive: true, force: true })
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 })
    // The listeners are there before the command below turns the events on, so the first download
    // isn't missed.
    devtools.browser.on("Browser.downloadWillBegin", (event) => this.#begin(devtools, event))
    devtools.browser.on("Browser.downloadProgress", (event) => this.#progress(event))
    void devtools.browser.closed.then(() => this.#interruptAll())
    await devtools.browser.send("Browser.setDownloadBehavior", {
      behavior: "allowAndName",
      downloadPath: this.#folder,
      eventsEnabled: true,
    })
  }

  #begin(devtools: DevTools, event: Protocol.Browser.DownloadWillBeginEvent): void {
    const { guid, frameId, url, suggestedFilename } = event
    const origin = this.#originOf(frameId)
    const download = new NativeDownload(
      { url, suggestedName: suggestedFilename, page: origin?.page },
      {
        pause: () => controlDownload(devtools, "pause", guid),
        resume: () => controlDownload(devtools, "resume", guid),
        cancel: async () => {
          await devtools.browser.send("Browser.cancelDownload", { guid })
        },
      },
    )
    this.#running.set(guid, download)
    origin?.announce(download)
    // Without an origin, or with a listener that chose no path, nobody wants the file. The
    // download stays in the map until Chromium reports its end.
    if (download.path === undefined) download.cancel()
  }

  #progress({ guid, state, receivedBytes, totalBytes }: Protocol.Browser.DownloadProgressEvent): void {
    const download = this.#running.get(guid)
    // Nothing is known of a guid after its final state or after `#interruptAll`.
    if (download === undefined) return
    download.progress(receivedBytes, totalBytes)
    if (state === "inProgress") return
    // Taken out before the file is moved, which takes time: if the browser closes meanwhile,
    // `#interruptAll` can't fail a download that is already whole.
    this.#running.delete(guid)
    // With "allowAndName" the file's name in the folder is its guid.
    if (state === "completed") void download.complete(join(this.#folder, guid))
    else this.#giveUp(guid, download)
  }

  /** Chromium keeps the beginning of a file that broke off, in case it is asked to go on. */
  #giveUp(guid: string, download: NativeDownload): void {
    // The end is told only after the removal has settled, whether or not it worked.
    rm(join(this.#folder, `${guid}.crdownload`), { force: true })
      .catch((cause: unknown) => console.error("A part of a download was left", cause))
      .finally(() => download.fail())
  }

  #interruptAll(): void {
    // A download whose cancelling was still under way ends as "Cancelled" here, the others as
    // "Interrupted".
    for (const download of this.#running.values()) download.fail()
    this.#running.clear()
  }
}
