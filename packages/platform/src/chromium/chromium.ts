import { chmodSync, mkdirSync } from "node:fs"
import type { DevTools } from "../devtools.ts"
import { Emitter } from "../emitter.ts"
import { createCertificate } from "./certificate.ts"
import { findChromium } from "./find.ts"
import { type Identity, readIdentity, writeIdentity } from "./identity.ts"
import { InterfaceServer } from "./interface-server.ts"
import { GRANTS } from "./manifest.ts"
import { keepNotesInMemory, writePreferences } from "./preferences.ts"
import { type ChromiumProcess, launchChromium } from "./process.ts"

export interface ChromiumOptions {
  readonly profileFolder: string
  /** The folder of the built interface documents, served at the root of `origin`. */
  readonly interfaceFiles: string
  readonly executable?: string
  /** Without a display Chromium runs headless; `true` asks for it anyway. */
  readonly headless?: boolean
  readonly screen?: { readonly width: number; readonly height: number }
  readonly flags?: ReadonlyArray<string>
}

interface ChromiumEvents {
  /** Chromium runs, for the first time or again: whatever lived in the last one has to be made anew. */
  readonly started: DevTools
  /** Chromium ended without being asked to. */
  readonly gone: undefined
}

/** The running Chromium. It outlives any one process of it. */
export class Chromium extends Emitter<ChromiumEvents> {
  readonly server: InterfaceServer
  readonly #launch: () => ChromiumProcess
  readonly #profileFolder: string
  #identity: Identity
  #current: ChromiumProcess
  #isStopping = false

  private constructor(
    profileFolder: string,
    identity: Identity,
    server: InterfaceServer,
    launch: () => ChromiumProcess,
  ) {
    super()
    this.#profileFolder = profileFolder
    this.#identity = identity
    this.server = server
    this.#launch = launch
    this.#current = launch()
  }

  static async start(options: ChromiumOptions): Promise<Chromium> {
    mkdirSync(options.profileFolder, { recursive: true, mode: 0o700 })
    chmodSync(options.profileFolder, 0o700)
    const identity = readIdentity(options.profileFolder)
    const certificate = createCertificate()
    const server = await InterfaceServer.start(identity.host, options.interfaceFiles, certificate)
    const hasDisplay = Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
    const launch = () => {
      writePreferences(options.profileFolder, `isolated-app://${identity.appId}`)
      const forgetNotes = keepNotesInMemory(options.profileFolder)
      const launched = launchChromium({
        executable: options.executable ?? findChromium(),
        profileFolder: options.profileFolder,
        headless: options.headless ?? !hasDisplay,
        screen: options.screen ?? { width: 1920, height: 1080 },
        host: identity.host,
        port: server.port,
        pin: certificate.pin,
        flags: options.flags ?? [],
      })
      void launched.exited.then(forgetNotes)
      return launched
    }
    const chromium = new Chromium(options.profileFolder, identity, server, launch)
    await chromium.#prepare()
    return chromium
  }

  get devtools(): DevTools {
    return this.#current.devtools
  }

  /** The same at every start, so that what the interface stores stays. */
  get origin(): string {
    return `isolated-app://${this.#identity.appId}`
  }

  async stop(): Promise<void> {
    if (this.#isStopping) return this.#current.exited
    this.#isStopping = true
    const { devtools, process, exited } = this.#current
    await devtools.browser.send("Browser.close").catch(() => process.kill())
    const timer = setTimeout(() => process.kill("SIGKILL"), 5_000)
    await exited
    clearTimeout(timer)
    this.server.stop()
  }

  async #prepare(): Promise<void> {
    const { devtools, exited } = this.#current
    void exited.then(() => this.#restart())
    const granted = devtools.browser.send("Browser.grantPermissions", { origin: this.origin, permissions: [...GRANTS] })
    await Promise.all([granted, this.#install()])
    this.emit("started", devtools)
  }

  async #install(): Promise<void> {
    if (this.#identity.installed) return
    await this.devtools.browser.send("PWA.install", {
      manifestId: `${this.origin}/`,
      installUrlOrBundleUrl: `https://${this.#identity.host}/`,
    })
    this.#identity = { ...this.#identity, installed: true }
    writeIdentity(this.#profileFolder, this.#identity)
  }

  async #restart(): Promise<void> {
    if (this.#isStopping) return
    this.emit("gone", undefined)
    this.#current = this.#launch()
    await this.#prepare()
  }
}

export const startChromium = (options: ChromiumOptions): Promise<Chromium> => Chromium.start(options)
