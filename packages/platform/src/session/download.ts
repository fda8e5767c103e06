/*
 * Tracks one download from its start to its end and moves the finished file to the path chosen for
 * it. A placeholder holds that path while `progress`, `pause` and `resume` tell listeners of
 * changes through "updated". Cancelling only asks for it: the end is set later, when `complete` or
 * `fail` is called, and told through "done". Whatever ends without success takes its placeholder
 * along.
 */
import { mkdirSync, rmSync, statSync, writeFileSync } from "node:fs"
import { copyFile, rename, rm } from "node:fs/promises"
import { dirname } from "node:path"
import type { DownloadRequest } from "@ferrune/engine"
import { Emitter } from "../emitter.ts"
import type { NativePage } from "../page/page.ts"

export type DownloadEnd = "Completed" | "Cancelled" | "Interrupted"

interface DownloadEvents {
  readonly updated: undefined
  readonly done: DownloadEnd
}

export interface DownloadActions {
  readonly pause: () => Promise<void>
  readonly resume: () => Promise<void>
  readonly cancel: () => Promise<void>
}

interface DownloadStart {
  readonly url: string
  readonly suggestedName: string
  /** Absent for a download that the browser itself started. */
  readonly page?: NativePage | undefined
}

/** A file on its way. Chromium saves it under a name of its own; it gets the chosen one when it is whole. */
export class NativeDownload extends Emitter<DownloadEvents> {
  readonly url: string
  readonly suggestedName: string
  readonly page: NativePage | undefined
  receivedBytes = 0
  totalBytes = 0
  end: DownloadEnd | undefined
  isPaused = false
  /** What the one who asked for it wants of it. */
  request: DownloadRequest | undefined
  /**
   * Stays undefined until `saveTo` is called, and `complete` throws away a file that has no path
   * by then.
   */
  path: string | undefined
  readonly #actions: DownloadActions
  /**
   * Remembers the wish, so that `fail` can later tell "Cancelled" from "Interrupted".
   */
  #isCancelled = false
  /** Whether the file at `path` is the empty one that keeps the name free for us. */
  #isReserved = false

  constructor({ url, suggestedName, page }: DownloadStart, actions: DownloadActions) {
    super()
    this.url = url
    this.suggestedName = suggestedName
    this.page = page
    this.#actions = actions
  }

  get state(): DownloadEnd | "Progressing" | "Paused" {
    // The end outranks the pause: a download cancelled while paused reads "Cancelled".
    return this.end ?? (this.isPaused ? "Paused" : "Progressing")
  }

  saveTo(path: string): void {
    // A second call gives up the first name, or its empty file would stay behind.
    this.#release()
    this.path = path
    try {
      mkdirSync(dirname(path), { recursive: true })
      // "wx" refuses a name that exists, so a file already there isn't emptied, and `#isReserved`
      // stays false so that `#release` doesn't delete it.
      writeFileSync(path, "", { flag: "wx" })
      this.#isReserved = true
    } catch (cause) {
      if ((cause as NodeJS.ErrnoException).code !== "EEXIST") console.error("A download's name is not free", cause)
    }
  }

  /** Resolves when Chromium has done it, or could not. */
  pause(): Promise<void> {
    return this.#act("pause", true)
  }

  resume(): Promise<void> {
    return this.#act("resume", false)
  }

  cancel(): void {
    if (this.end) return
    this.#isCancelled = true
    this.#actions.cancel().catch((cause: unknown) => console.error("A download could not be cancelled", cause))
  }

  progress(receivedBytes: number, totalBytes: number): void {
    // Both counts begin at 0, so a first report of 0 of 0 bytes emits nothing.
    if (this.end || (receivedBytes === this.receivedBytes && totalBytes === this.totalBytes)) return
    this.receivedBytes = receivedBytes
    this.totalBytes = totalBytes
    this.emit("updated", undefined)
  }

  /** Chromium has the whole file: it becomes the one that was asked for. */
  async complete(savedPath: string): Promise<void> {
    if (this.path === undefined || this.#isCancelled) {
      await rm(savedPath, { force: true })
      return this.fail()
    }
    try {
      await move(savedPath, this.path)
      // The path now holds the real file. That one may be empty too, and `#release` would take it
      // for the placeholder.
      this.#isReserved = false
      this.#finish("Completed")
    } catch (cause) {
      console.error("A download could not be saved", cause)
      await rm(savedPath, { force: true })
      this.fail()
    }
  }

  fail(): void {
    if (this.end) return
    this.#release()
    this.#finish(this.#isCancelled ? "Cancelled" : "Interrupted")
  }

  async #act(action: "pause" | "resume", isPaused: boolean): Promise<void> {
    if (this.end || this.isPaused === isPaused) return
    // Changes before Chromium answers, so a second call for the same state returns at once. A
    // failure turns it back and emits again, and the caller's promise still resolves.
    this.isPaused = isPaused
    this.emit("updated", undefined)
    await this.#actions[action]().catch((cause: unknown) => {
      console.error(`A download did not ${action}`, cause)
      this.isPaused = !isPaused
      this.emit("updated", undefined)
    })
  }

  #finish(end: DownloadEnd): void {
    // Set before the event, so that a listener reading `state` already gets the end.
    this.end = end
    this.emit("done", end)
    this.clear()
  }

  #release(): void {
    // Something may have been written there since, so only an empty file goes. A missing one gives
    // undefined, which isn't 0.
    if (this.#isReserved && this.path && statSync(this.path, { throwIfNoEntry: false })?.size === 0)
      rmSync(this.path, { force: true })
    this.#isReserved = false
  }
}

/**
 * A rename can't cross file systems and fails there with EXDEV. The copy is then made beside the
 * target and renamed, so the target's name never shows half a file.
 */
const move = async (from: string, to: string): Promise<void> => {
  try {
    await rename(from, to)
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code !== "EXDEV") throw cause
    const partial = `${to}.part`
    try {
      await copyFile(from, partial)
      await rename(partial, to)
    } finally {
      await rm(partial, { force: true })
    }
    // Reached only once the target is whole. After a failed copy the error goes to `complete`
    // instead.
    await rm(from, { force: true })
  }
}
