import { type ChildProcess, spawn } from "node:child_process"
import { existsSync, mkdirSync, symlinkSync } from "node:fs"
import { homedir } from "node:os"
import { join } from "node:path"
import type { Readable, Writable } from "node:stream"
import { DevTools, PIPE_FLAG } from "../../devtools.ts"
import { keepOffDesktop } from "./desktop-icons.ts"
import type { DesktopSettings } from "./desktop-settings.ts"
import { withoutDesktop, writeGtkSettings } from "./gtk.ts"
import { withoutOpeners } from "./openers.ts"

interface LaunchOptions {
  readonly executable: string
  readonly profileFolder: string
  readonly headless: boolean
  /** The screen that a Chromium without display pretends to have. */
  readonly screen: { readonly width: number; readonly height: number }
  readonly host: string
  readonly port: number
  readonly pin: string
  readonly flags: ReadonlyArray<string>
  readonly desktop: DesktopSettings
  readonly desktopEntry: string | undefined
}

export interface ChromiumProcess {
  readonly devtools: DevTools
  readonly process: ChildProcess
  /** Tells its status, or the signal that ended it. */
  readonly exited: Promise<string>
}

/** What Chromium finds through these folders and people expect to keep: fonts, certificates, folder names, openers, the desktop's proxy. */
const SHARED_CONFIG = ["fontconfig", "user-dirs.locale", "mimeapps.list", "ibus", "fcitx5", "dconf", "kioslaverc"]
const SHARED_DATA = ["fonts", "pki", "themes"]

const share = (from: string, to: string, names: ReadonlyArray<string>): void => {
  for (const name of names) {
    if (!existsSync(join(from, name)) || existsSync(join(to, name))) continue
    try {
      symlinkSync(join(from, name), join(to, name))
    } catch (cause) {
      console.error(`${name} could not be shared with Chromium`, cause)
    }
  }
}

/** Installing the interface's app would otherwise leave a menu entry that starts Chromium without us. */
const prepareFolders = (profileFolder: string, desktop: DesktopSettings): NodeJS.ProcessEnv => {
  const config = join(profileFolder, "xdg-config")
  const data = join(profileFolder, "xdg-data")
  mkdirSync(config, { recursive: true, mode: 0o700 })
  mkdirSync(data, { recursive: true, mode: 0o700 })
  const home = homedir()
  const ownConfig = process.env.XDG_CONFIG_HOME || join(home, ".config")
  share(ownConfig, config, SHARED_CONFIG)
  share(process.env.XDG_DATA_HOME || join(home, ".local/share"), data, SHARED_DATA)
  writeGtkSettings(ownConfig, config, desktop)
  keepOffDesktop(profileFolder, home, ownConfig, config)
  const PATH = withoutOpeners(profileFolder, process.env.PATH)
  // Chromium sends its crash reports only once its user has agreed, and ours is never asked.
  const crashReports = join(profileFolder, "Crash Reports")
  return { ...process.env, PATH, XDG_CONFIG_HOME: config, XDG_DATA_HOME: data, BREAKPAD_DUMP_LOCATION: crashReports }
}

/**
 * Chromium's own calls to its maker. Two have no switch: they get an address that needs no network. The updater's is one that
 * Chromium refuses to load, since it halts its network for a crash report at any other than a server's.
 */
const WITHOUT_SERVICES = [
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-domain-reliability",
  "--disable-sync",
  "--component-updater=url-source=http://127.0.0.1:1",
  '--gaia-config-contents={"urls":{"list_accounts_url":{"url":"data:,"}}}',
]
const SERVICE_FEATURES = "AutofillServerCommunication,NetworkTimeServiceQuerying,OptimizationHints"

const flagsFor = ({ profileFolder, headless, screen, host, port, pin, flags }: LaunchOptions): Array<string> => [
  PIPE_FLAG,
  "--no-startup-window",
  `--user-data-dir=${profileFolder}`,
  "--class=ferrune-browser",
  "--no-first-run",
  "--no-default-browser-check",
  ...WITHOUT_SERVICES,
  // Keys that a page gets before it first paints would pass our scripts by, and Chromium would act on them.
  "--allow-pre-commit-input",
  // The dialog for digital credentials ends Chromium when the page of a controlled frame asks for it.
  "--disable-blink-features=AutomationControlled,WebIdentityDigitalCredentials,WebIdentityDigitalCredentialsCreation",
  // The delay lets a warm frame's denied navigation end before it takes the process. Every page's new process starts that much
  // later too, unless its server answers sooner.
  // A floating video has no sound of its own to mute.
  "--enable-features=IsolatedWebApps,IsolatedWebAppDevMode,ControlledFrame,DeferSpeculativeRFHCreation:create_speculative_rfh_delay_ms/50,DesktopPWAsAdditionalWindowingControls,ConnectionAllowlists,BlockingFocusWithoutUserActivation",
  // Chromium gives its spare renderer to nothing that has a partition of its own, as all of ours do.
  // A page takes a second click on a link for a double as long as it hasn't noticed that the first was denied.
  // While the protocol may pause requests, one that a redirect leads to another site loses its "Origin" unless it starts anew.
  `--disable-features=${SERVICE_FEATURES},PictureInPictureMuteControl,SpareRendererForSitePerProcess,IgnoreDuplicateNavs,AvoidCorsURLLoaderRestartOnRedirect`,
  "--enable-unsafe-extension-debugging",
  // Chromium shows the pages of its store in no frame. Those that it takes for the store's are elsewhere now.
  "--apps-gallery-url=https://store.invalid/",
  `--host-resolver-rules=MAP ${host} 127.0.0.1:${port}`,
  `--ignore-certificate-errors-spki-list=${pin}`,
  ...(headless ? ["--headless=new", `--screen-info={${screen.width}x${screen.height}}`] : []),
  // Wayland lets no window choose its place, which ours do when they are dragged, grow or come back.
  ...(process.env.DISPLAY && process.env.WAYLAND_DISPLAY ? ["--ozone-platform=x11"] : []),
  // Chromium refuses to run as root with its sandbox.
  ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
  ...flags,
]

export const spawnChromium = (options: LaunchOptions): ChromiumProcess => {
  const gtk = withoutDesktop(options.desktop)
  const child = spawn(options.executable, [...flagsFor(options), ...gtk.flags], {
    stdio: ["ignore", "ignore", process.env.CHROMIUM_LOG ? "inherit" : "ignore", "pipe", "pipe"],
    env: {
      ...prepareFolders(options.profileFolder, options.desktop),
      ...gtk.environment,
      CHROME_DESKTOP: options.desktopEntry,
    },
    // What ends a whole group of processes, such as Control+C in a terminal, would end Chromium before its windows close.
    detached: process.platform !== "win32",
  })
  const [, , , output, input] = child.stdio as unknown as [null, null, null, Writable, Readable]
  const exited = new Promise<string>((resolve) => {
    child.once("exit", (status, signal) => resolve(signal ?? `status ${status}`))
    child.once("error", (cause) => {
      console.error("Chromium could not be started", cause)
      resolve(cause.message)
    })
  })
  return { devtools: new DevTools(input, output), process: child, exited }
}
