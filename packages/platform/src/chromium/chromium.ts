import { chmodSync, mkdirSync } from "node:fs"
import { setTimeout as wait } from "node:timers/promises"
import type { DevTools } from "../devtools.ts"
import { Emitter } from "../emitter.ts"
import { type Certificate, createCertificate } from "./certificate.ts"
import { findChromium } from "./find.ts"
import { createWindowTarget, type FirstWindow, readPlace, type WindowPlace, writePlace } from "./first-window.ts"
import { type Identity, readIdentity, writeIdentity } from "./identity.ts"
import { InterfaceServer } from "./interface-server.ts"
import { GRANTS } from "./manifest.ts"
import { keepNotesInMemory, writePreferences } from "./preferences.ts"
import { type ChromiumProcess, spawnChromium } from "./process.ts"
import { endStaleChromium } from "./stale.ts"

export interface ChromiumOptions {
  readonly profileFolder: string
  /** The folder of the built interface documents, served at the root of `origin`. */
  readonly interfaceFiles: string
  readonly executable?: string
  /** Without a display Chromium runs headless; `true` asks for it anyway. */
  readonly headless?: boolean
  readonly screen?: { readonly width: number; readonly height: number }
  readonly flags?: ReadonlyArray<string>
  /** Makes a window together with Chromium, which the first window that appears empty takes over. */
  readonly opensWindow?: boolean
}

interface ChromiumEvents {
  /** Chromium runs, for the first time or again: whatever lived in the last one has to be made anew. */
  readonly started: DevTools
  /** Chromium ended without being asked to; it starts again. */
  readonly gone: undefined
  /** Chromium can't be kept running. */
  readonly failed: Error
}

const STOPS_WITHIN_MS = 5_000
/** Installing the interface's app takes a second; this build may also never answer. */
const INSTALLS_WITHIN_MS = 30_000
/** How long each start after a crash waits. A Chromium that ran a while earns all of them again. */
const RESTART_DELAYS_MS = [0, 500, 2_000, 5_000]
const RAN_A_WHILE_MS = 30_000

/** The running Chromium. It outlives any one process of it. */
export class Chromium extends Emitter<ChromiumEvents> {
  /** Fails when Chromium doesn't start at all. */
  readonly ready: Promise<void>
  readonly #options: ChromiumOptions
  readonly #server: InterfaceServer
  readonly #certificate: Certificate
  #identity: Identity
  #current: ChromiumProcess
  #isStopping = false
  #mayLackApp = false
  #firstWindow: FirstWindow | undefined

  private constructor(options: ChromiumOptions, identity: Identity, certificate: Certificate, server: InterfaceServer) {
    super()
    this.#options = options
    this.#identity = identity
    this.#certificate = certificate
    this.#server = server
    this.#current = this.#launch()
    this.ready = this.#open()
    this.ready.catch(() => {})
  }

  /** Resolves as soon as the process runs: until it is `ready` there is time for everything else. */
  static async launch(options: ChromiumOptions): Promise<Chromium> {
    const { profileFolder, interfaceFiles } = options
    mkdirSync(profileFolder, { recursive: true, mode: 0o700 })
    chmodSync(profileFolder, 0o700)
    await endStaleChromium(profileFolder)
    const identity = readIdentity(profileFolder)
    const certificate = createCertificate()
    const server = await InterfaceServer.start(identity.host, interfaceFiles, certificate)
    return new Chromium(options, identity, certificate, server)
  }

  get devtools(): DevTools {
    return this.#current.devtools
  }

  get processId(): number | undefined {
    return this.#current.process.pid
  }

  get interfaceFiles(): string {
    return this.#options.interfaceFiles
  }

  /** E.g. "156.0.8078.159". */
  async version(): Promise<string> {
    const { product } = await this.devtools.browser.send("Browser.getVersion")
    return product.slice(product.indexOf("/") + 1)
  }

  /** The same at every start, so that what the interface stores stays. */
  get origin(): string {
    return `isolated-app://${this.#identity.appId}`
  }

  /** For windows: the one that is there already, for whoever asks first. */
  takeFirstWindow(): FirstWindow | undefined {
    const first = this.#firstWindow
    this.#firstWindow = undefined
    return first
  }

  /** For windows: where the next run's first window is to be. */
  keepFirstPlace(place: WindowPlace): void {
    writePlace(this.#options.profileFolder, place)
  }

  /** For windows: Chromium opens none of an app that it has lost its record of. It starts again and is told anew. */
  reinstall(): void {
    this.#mayLackApp = true
    this.devtools.browser.send("Browser.close").catch(() => {})
  }

  async stop(): Promise<void> {
    const { devtools, process, exited } = this.#current
    if (!this.#isStopping) {
      this.#isStopping = true
      devtools.browser.send("Browser.close").catch(() => process.kill())
      this.#server.stop()
    }
    const timer = setTimeout(() => process.kill("SIGKILL"), STOPS_WITHIN_MS)
    await exited
    clearTimeout(timer)
  }

  async #open(): Promise<void> {
    try {
      await this.#prepare(true)
    } catch (cause) {
      await this.stop()
      throw new Error("Chromium did not start", { cause })
    }
    void this.#supervise()
  }

  #launch(): ChromiumProcess {
    const { profileFolder, executable, headless, screen, flags } = this.#options
    writePreferences(profileFolder, this.origin)
    const forgetNotes = keepNotesInMemory(profileFolder)
    const launched = spawnChromium({
      executable: executable ?? findChromium(),
      profileFolder,
      headless: headless ?? !(process.env.DISPLAY || process.env.WAYLAND_DISPLAY),
      screen: screen ?? { width: 1920, height: 1080 },
      host: this.#identity.host,
      port: this.#server.port,
      pin: this.#certificate.pin,
      flags: flags ?? [],
    })
    void launched.exited.then(forgetNotes)
    return launched
  }

  async #prepare(isFirst = false): Promise<void> {
    const { devtools } = this.#current
    const granted = devtools.browser.send("Browser.grantPermissions", { origin: this.origin, permissions: [...GRANTS] })
    // Windows are told of as they are made.
    const discovering = devtools.browser.send("Target.setDiscoverTargets", {
      discover: true,
      filter: [{ type: "page" }],
    })
    await this.#install()
    if (isFirst && this.#options.opensWindow) this.#openFirstWindow()
    await Promise.all([granted, discovering])
    this.emit("started", devtools)
  }

  #openFirstWindow(): void {
    const place = readPlace(this.#options.profileFolder)
    if (place === undefined) return
    const targetId = createWindowTarget(this.devtools.browser, this.origin, place)
    targetId.catch(() => {})
    this.#firstWindow = { targetId, place }
  }

  async #install(): Promise<void> {
    if (this.#identity.installed && !this.#mayLackApp) return
    this.#mayLackApp = false
    const app = { manifestId: `${this.origin}/`, installUrlOrBundleUrl: `https://${this.#identity.host}/` }
    try {
      await this.devtools.browser.send("PWA.install", app, { timeout: INSTALLS_WITHIN_MS })
    } catch (cause) {
      // The run that installed it may have ended before it could note that.
      if (!String(cause).includes("already installed")) throw cause
    }
    this.#identity = { ...this.#identity, installed: true }
    writeIdentity(this.#options.profileFolder, this.#identity)
  }

  async #supervise(): Promise<void> {
    let crashes = 0
    while (!this.#isStopping) {
      const startedAt = performance.now()
      await this.#current.exited
      if (this.#isStopping) return
      this.emit("gone", undefined)
      if (performance.now() - startedAt > RAN_A_WHILE_MS) crashes = 0
      const delay = RESTART_DELAYS_MS[crashes++]
      if (delay === undefined) return this.#fail()
      await wait(delay)
      await this.#restart()
    }
  }

  async #restart(): Promise<void> {
    if (this.#isStopping) return
    try {
      this.#current = this.#launch()
      await this.#prepare()
    } catch (cause) {
      console.error("Chromium did not start again", cause)
      this.#current.process.kill("SIGKILL")
    }
  }

  #fail(): void {
    this.#isStopping = true
    this.#server.stop()
    this.emit("failed", new Error("Chromium ended again and again"))
  }
}

export const startChromium = async (options: ChromiumOptions): Promise<Chromium> => {
  const chromium = await Chromium.launch(options)
  await chromium.ready
  return chromium
}
