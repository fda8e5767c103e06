import { setTimeout as wait } from "node:timers/promises"
import { Emitter } from "./emitter.ts"
import { type FolderName, standardFolders } from "./folders.ts"
import { type Launch, lockInstance } from "./single-instance.ts"
import type { Windows } from "./window/windows.ts"

/** Something that listeners may stop, once or again later. */
export class Attempt {
  isCancelled = false

  cancel(): void {
    this.isCancelled = true
  }
}

interface ApplicationEvents {
  /** A quit begins, and may be cancelled. */
  readonly beforeQuit: Attempt
  /** All windows are closed. Cancelled, the process stays until the next quit. */
  readonly willQuit: Attempt
  /** The application was started again; that start has already ended. */
  readonly launched: Launch
}

const WINDOWS_CLOSE_WITHIN_MS = 3_500

/** The application as a whole: its folders, its only instance and its end. */
export class Application extends Emitter<ApplicationEvents> {
  readonly name: string
  readonly version: string
  readonly #folders: Record<FolderName, string>
  #windows: Windows | undefined
  #quitting: Promise<void> | undefined
  #isEnding = false

  constructor(options: { readonly name: string; readonly version: string; readonly folderName: string }) {
    super()
    this.name = options.name
    this.version = options.version
    this.#folders = standardFolders(options.folderName)
  }

  path(folder: FolderName): string {
    return this.#folders[folder]
  }

  setPath(folder: FolderName, path: string): void {
    this.#folders[folder] = path
  }

  /** False when the application runs already; that one hears `launched` and this process has nothing left to do. */
  lockInstance(): Promise<boolean> {
    const launch = { arguments: process.argv.slice(2), folder: process.cwd() }
    return lockInstance(this.path("userData"), launch, (other) => {
      if (!this.#isEnding) this.emit("launched", other)
      return !this.#isEnding
    })
  }

  /** From now on a later start waits until this process has ended, and then opens by itself what it was asked for. */
  refuseLaunches(): void {
    this.#isEnding = true
  }

  /** Quitting closes these windows and ends their Chromium. */
  setWindows(windows: Windows): void {
    this.#windows = windows
  }

  get isQuitting(): boolean {
    return this.#windows?.isQuitting ?? false
  }

  /**
   * Asks the listeners, closes the windows and ends the process, unless a listener cancels it on the way. Windows that
   * close may ask to quit themselves: that is the same quit.
   */
  quit(): Promise<void> {
    this.#quitting ??= this.#leave().finally(() => {
      this.#quitting = undefined
    })
    return this.#quitting
  }

  exit(status: number): never {
    process.exit(status)
  }

  async #leave(): Promise<void> {
    this.#windows?.chromium.prepareStop()
    const asked = new Attempt()
    this.emit("beforeQuit", asked)
    if (asked.isCancelled) return
    if (this.#windows) await this.#closeWindows(this.#windows)
    const last = new Attempt()
    this.emit("willQuit", last)
    if (last.isCancelled) return
    await this.#windows?.chromium.stop()
    this.exit(0)
  }

  async #closeWindows(windows: Windows): Promise<void> {
    windows.isQuitting = true
    const closed = windows.all.map((window) => new Promise<void>((resolve) => window.on("closed", () => resolve())))
    for (const window of windows.all) window.close()
    const areClosed = Promise.all(closed).then(() => true)
    const inTime = await Promise.race([areClosed, wait(WINDOWS_CLOSE_WITHIN_MS, false, { ref: false })])
    // This process may be ended before it comes to that, and a frozen Chromium would stay on the screen.
    if (!inTime) void windows.chromium.stop()
  }
}
