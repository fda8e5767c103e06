import { chmodSync, mkdirSync } from "node:fs"
import { setTimeout as wait } from "node:timers/promises"
import { isDeepStrictEqual } from "node:util"
import type { Bounds, Size } from "@ferrune/engine"
import { type DevTools, DevToolsError } from "../devtools.ts"
import { Emitter } from "../emitter.ts"
import { GRANTS } from "../shared/manifest.ts"
import { unlessGone } from "../unless-gone.ts"
import { Ground } from "./ground.ts"
import { helper, relay } from "./helper-extension.ts"
import { type Identity, readIdentity } from "./identity.ts"
import { type Certificate, createCertificate } from "./serving/certificate.ts"
import { FileServer } from "./serving/file-server.ts"
import { InterfaceServer, sourceOf } from "./serving/interface-server.ts"
import { type DesktopSettings, readDesktopSettings } from "./starting/desktop-settings.ts"
import { findChromium } from "./starting/find.ts"
import { checkGtk } from "./starting/gtk.ts"
import { shareNativeHosts } from "./starting/native-hosts.ts"
import { forgetDevices, keepNotesInMemory } from "./starting/notes.ts"
import { writePreferences } from "./starting/preferences.ts"
import { type ChromiumProcess, spawnChromium } from "./starting/process.ts"
import { tendReserve } from "./starting/reserve.ts"
import { endStaleChromium } from "./starting/stale.ts"
import { shareWidevine } from "./starting/widevine.ts"
import { centered, createWindowTarget, type WindowTarget } from "./window-target.ts"

interface ChromiumOptions {
  readonly profileFolder: string
  /** The folder of the built interface documents, served at the root of `origin`. */
  readonly interfaceFiles: string
  /** A development server that gives those files instead. The interface keeps its origin. */
  readonly interfaceUrl?: string | undefined
  readonly executable?: string
  /** Without a display Chromium runs headless; `true` asks for it anyway. */
  readonly headless?: boolean
  readonly screen?: Size
  /** Served schemes whose frames run in a process for each host, such as `https://one.example-scheme.invalid`. */
  readonly separateSchemes?: ReadonlyArray<string>
  readonly flags?: ReadonlyArray<string>
  /** A window of this size is made together with Chromium, for the first call that asks for one like it. */
  readonly firstWindow?: Size | undefined
  /** What the first view in it will show, such as `/index.html`. It loads together with the window's own document. */
  readonly firstFile?: string
  /** The application's own in the desktop's menu, which its notifications come from. */
  readonly desktopEntry?: string
}

interface ChromiumEvents {
  readonly started: DevTools
  /** Whatever lived in the last Chromium has to be made anew in this one. */
  readonly restarted: undefined
  /** Chromium ended without being asked to, with this status or signal; it starts again. */
  readonly gone: string
  /** The connection to the interface's files ended. Chromium renews it at times, but also loses it with its network process. */
  readonly disconnected: undefined
  /** Chromium can't be kept running. */
  readonly failed: Error
  /** The user's session ended, and Chromium with it. */
  readonly displayGone: undefined
}

const STOPS_WITHIN_MS = 5_000
/** A cold start on a busy machine takes long, and so does installing the interface's app. */
const STARTING = { timeout: 60_000 }
/** The windows come then, though the user hasn't unlocked the wallet. */
const UNLOCKS_WITHIN_MS = 10_000
const ENDS_AT_ONCE_MS = 1_000
/** How long each start after a crash waits. A Chromium that ran a while earns all of them again. */
const RESTART_DELAYS_MS = [0, 500, 2_000, 5_000]
const RAN_A_WHILE_MS = 30_000

/** On other desktops the question for the key store's password comes up in front of the browser by itself. */
const isOnPlasma = (): boolean => /\bKDE\b/.test(process.env.XDG_CURRENT_DESKTOP ?? "")

/** The running Chromium. It outlives any one process of it. */
export class Chromium extends Emitter<ChromiumEvents> {
  /** Fails when Chromium doesn't start at all. */
  readonly ready: Promise<void>
  readonly #options: ChromiumOptions
  readonly #server: InterfaceServer
  readonly ground: Ground
  readonly files: FileServer
  /** Plasma's wallet is open, or Chromium has ended. A window that comes sooner hides the question for its password. */
  whenUnlocked: Promise<unknown> = Promise.resolve()
  #keepsDevices = true
  readonly #certificate: Certificate
  readonly #identity: Identity
  #desktop: DesktopSettings
  #current: ChromiumProcess
  #version = ""
  #isStopping = false
  #prepared: DevTools | undefined
  #firstWindow: Promise<WindowTarget> | undefined

  private constructor(
    options: ChromiumOptions,
    identity: Identity,
    ground: Ground,
    certificate: Certificate,
    server: InterfaceServer,
    files: FileServer,
    desktop: DesktopSettings,
  ) {
    super()
    this.ground = ground
    this.#options = options
    this.#identity = identity
    this.#certificate = certificate
    this.#server = server
    this.files = files
    this.#desktop = desktop
    server.onLeft = () => this.isRunning && this.emit("disconnected", undefined)
    this.#current = this.#launch()
    this.ready = this.#open()
    this.ready.catch(() => {})
  }

  /** Resolves as soon as the process runs: until it is `ready` there is time for everything else. */
  static async launch(options: ChromiumOptions): Promise<Chromium> {
    const { profileFolder, interfaceFiles, interfaceUrl } = options
    mkdirSync(profileFolder, { recursive: true, mode: 0o700 })
    chmodSync(profileFolder, 0o700)
    const telling = readDesktopSettings()
    tendReserve(profileFolder)
    await endStaleChromium(profileFolder)
    const identity = readIdentity(profileFolder)
    const certificate = createCertificate()
    const ground = new Ground(profileFolder)
    const source = sourceOf(interfaceFiles, interfaceUrl)
    const server = await InterfaceServer.start(identity.host, source, ground, certificate)
    const files = await FileServer.start()
    const desktop = (await telling) ?? new Map()
    const make = () => new Chromium(options, identity, ground, certificate, server, files, desktop)
    try {
      return make()
    } catch (cause) {
      console.error("Chromium was not launched, and is tried once more", cause)
      await endStaleChromium(profileFolder)
      return make()
    }
  }

  get devtools(): DevTools {
    return this.#current.devtools
  }

  /** Tells this Chromium as soon as it is ready, and each that takes its place. */
  whenStarted(tell: (devtools: DevTools) => void): void {
    if (this.isRunning) tell(this.devtools)
    this.on("started", tell)
  }

  /** False before a process is ready, and from its end on. */
  get isRunning(): boolean {
    return this.#prepared?.browser.isClosed === false
  }

  /** It was asked to end, and closes what it holds in no order. */
  get isStopping(): boolean {
    return this.#isStopping
  }

  /** Nobody sees its windows. */
  get isHeadless(): boolean {
    const { platform, env } = process
    return this.#options.headless ?? (platform === "linux" && !env.DISPLAY && !env.WAYLAND_DISPLAY)
  }

  get processId(): number | undefined {
    return this.#current.process.pid
  }

  get profileFolder(): string {
    return this.#options.profileFolder
  }

  get interfaceFiles(): string {
    return this.#options.interfaceFiles
  }

  /** E.g. "156.0.8078.159"; empty until Chromium was ready. */
  get version(): string {
    return this.#version
  }

  /** The same at every start, so that what the interface stores stays. */
  get origin(): string {
    return `isolated-app://${this.#identity.appId}`
  }

  /** What Chromium calls the installed app. */
  get manifestId(): string {
    return `${this.origin}/`
  }

  /** For windows: a new one, or the one that was made for this wish at the start. */
  openWindow(place: Size | Bounds, isHidden: boolean): Promise<WindowTarget> {
    const first = isDeepStrictEqual(place, this.#options.firstWindow) ? this.#firstWindow : undefined
    if (first) this.#firstWindow = undefined
    return first ?? createWindowTarget(this.devtools.browser, this.origin, place, !isHidden && this.ground.isDark)
  }

  /** For windows: Chromium has been given what runs in the interface's documents before their own scripts. */
  carryFirstFile(): void {
    this.#server.carriedFile = this.#options.firstFile
  }

  /**
   * Sites know cameras and microphones again after the end, but for those that came in this run: private ones could be among them.
   * Once anything was cleared, none do.
   */
  leaveDevices(areCleared: boolean): void {
    this.#keepsDevices = false
    if (areCleared) forgetDevices(this.profileFolder)
  }

  /** This process may end before it comes to `stop`. */
  prepareStop(): void {
    this.#endUnless(this.devtools.browser.send("Browser.getVersion").catch(() => {}))
  }

  async stop(): Promise<void> {
    const { devtools, process, exited } = this.#current
    if (!this.#isStopping) {
      this.#isStopping = true
      // One that isn't ready has nothing to save, and would first finish its start.
      if (!this.isRunning) process.kill("SIGKILL")
      this.#endUnless(devtools.browser.send("Browser.close").catch(() => process.kill()))
      this.#server.stop()
    }
    const timer = setTimeout(() => process.kill("SIGKILL"), STOPS_WITHIN_MS)
    await exited
    clearTimeout(timer)
  }

  /** A Chromium that hasn't even answered when this process ends would stay on the screen, frozen. */
  #endUnless(answered: Promise<unknown>): void {
    const { process } = this.#current
    const kill = () => void process.kill("SIGKILL")
    globalThis.process.once("exit", kill)
    void answered.finally(() => globalThis.process.off("exit", kill))
  }

  async #open(): Promise<void> {
    const { firstWindow } = this.#options
    try {
      await this.#prepare(firstWindow).catch(async (cause: unknown) => {
        if (!(await this.#launchAgain())) throw cause
        await this.#prepare(firstWindow)
      })
    } catch (cause) {
      await this.stop()
      throw new Error("Chromium did not start", { cause })
    }
    void this.#supervise()
  }

  /** One that a killed run left behind, and that was only starting itself, makes the new one end at once. */
  async #launchAgain(): Promise<boolean> {
    const how = await Promise.race([this.#current.exited, wait(ENDS_AT_ONCE_MS, undefined, { ref: false })])
    if (how === undefined || this.#isStopping) return false
    console.error(`Chromium ended with ${how} as it started, and starts once more`)
    await endStaleChromium(this.profileFolder)
    this.#current = this.#launch()
    return true
  }

  #launch(): ChromiumProcess {
    const { profileFolder, executable, screen, flags = [], separateSchemes = [], desktopEntry } = this.#options
    writePreferences(profileFolder, this.origin)
    for (const own of [helper, relay]) own.place(profileFolder)
    shareWidevine(profileFolder)
    shareNativeHosts(profileFolder)
    const forgetNotes = keepNotesInMemory(profileFolder)
    const launched = spawnChromium({
      executable: executable ?? findChromium(),
      profileFolder,
      headless: this.isHeadless,
      screen: screen ?? { width: 1920, height: 1080 },
      host: this.#identity.host,
      port: this.#server.port,
      pin: this.#certificate.pin,
      desktop: this.#desktop,
      desktopEntry,
      flags: [
        this.files.flag,
        ...separateSchemes.map((scheme) => `--isolate-origins=https://[*.]${scheme}.invalid`),
        ...flags,
      ],
    })
    void launched.exited.then(() => {
      try {
        forgetNotes(this.#keepsDevices)
        writePreferences(profileFolder, this.origin)
      } catch (cause) {
        console.error("What Chromium noted of sites stays until the next start", cause)
      }
    })
    return launched
  }

  async #prepare(firstWindow?: Size): Promise<void> {
    const { devtools } = this.#current
    if (isOnPlasma()) this.whenUnlocked = unlessGone(devtools.browser.send("Storage.getCookies", {}, { timeout: 0 }))
    const unlocked = Promise.race([this.whenUnlocked, wait(UNLOCKS_WITHIN_MS, undefined, { ref: false })])
    // It holds at once, but is answered only after the first window is made: that time is the application's to get ready.
    devtools.browser
      .send("Browser.grantPermissions", { origin: this.origin, permissions: [...GRANTS] }, STARTING)
      .catch((cause: unknown) => devtools.browser.isClosed || console.error("The windows got no permissions", cause))
    // Windows are told of as they are made.
    const discovering = devtools.browser.send(
      "Target.setDiscoverTargets",
      {
        discover: true,
        filter: [{ type: "page" }],
      },
      STARTING,
    )
    const version = devtools.browser.send("Browser.getVersion", undefined, STARTING)
    const installed = Promise.all([this.#install(), unlocked])
    this.#firstWindow =
      firstWindow &&
      Promise.all([centered(devtools.browser, firstWindow, STARTING), installed]).then(async ([bounds]) => ({
        ...(await createWindowTarget(devtools.browser, this.origin, bounds, this.ground.isDark, true)),
        isFirst: true,
      }))
    this.#firstWindow?.catch(() => {})
    const [{ product }] = await Promise.all([version, discovering, installed])
    this.#version = product.slice(product.indexOf("/") + 1)
    if (this.#isStopping) return
    if (devtools.browser.isClosed) throw new Error("Chromium ended as it started")
    this.#prepared = devtools
    this.emit("started", devtools)
    checkGtk(this.#desktop, this.processId)
  }

  /** Chromium answers only once it has read which apps it has; a window that is asked for sooner is refused. */
  async #install(): Promise<void> {
    const { browser } = this.devtools
    const { manifestId } = this
    try {
      await browser.send("PWA.getOsAppState", { manifestId }, STARTING)
    } catch (cause) {
      if (!(cause instanceof DevToolsError) || cause.failure !== "Refused") throw cause
      await browser.send(
        "PWA.install",
        { manifestId, installUrlOrBundleUrl: `https://${this.#identity.host}/` },
        STARTING,
      )
    }
  }

  async #supervise(): Promise<void> {
    let crashes = 0
    while (!this.#isStopping) {
      const startedAt = performance.now()
      const how = await this.#current.exited
      if (this.#isStopping) return
      this.emit("gone", how)
      if (performance.now() - startedAt > RAN_A_WHILE_MS) crashes = 0
      const delay = RESTART_DELAYS_MS[crashes++]
      if (delay === undefined) return this.#end("failed", new Error("Chromium ended again and again"))
      await wait(delay)
      const desktop = await readDesktopSettings()
      if (desktop === undefined) return this.#end("displayGone", undefined)
      this.#desktop = desktop
      await this.#restart()
    }
  }

  async #restart(): Promise<void> {
    if (this.#isStopping) return
    try {
      this.#current = this.#launch()
      await this.#prepare()
      this.emit("restarted", undefined)
    } catch (cause) {
      if (!this.#isStopping) console.error("Chromium did not start again", cause)
      this.#current.process.kill("SIGKILL")
    }
  }

  #end<Why extends "failed" | "displayGone">(why: Why, cause: ChromiumEvents[Why]): void {
    if (this.#isStopping) return
    this.#isStopping = true
    this.#server.stop()
    this.emit(why, cause)
  }
}

export const startChromium = async (options: ChromiumOptions): Promise<Chromium> => {
  const chromium = await Chromium.launch(options)
  await chromium.ready
  return chromium
}
