/*
 * Tells whether the system opens web links with this browser, and makes it do so, by a way of its
 * own for Linux, Windows and macOS. `makeDefaultBrowser` picks the side by platform, and each
 * gives the same three members. Linux writes a desktop entry and names it to the desktop's tools;
 * macOS builds an application and has it chosen. Windows only registers the browser and opens the
 * settings, where the user chooses. Errors that these steps raise are logged and not passed on to
 * the caller.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import type { Desktop } from "@ferrune/engine"
import { Effect } from "effect"
import type { Environment } from "../../../process/environment.ts"
import { DESKTOP_ENTRY } from "../application.ts"
import { chosenHandler } from "./chosen-handler.ts"
import {
  desktopEntryOf,
  entryPath,
  isForeign,
  type Launcher,
  renewEntry,
  startsOther,
  writeEntry,
} from "./desktop-entry.ts"
import { stepsToDefault, WHO_OPENS_LINKS } from "./mac-application.ts"
import { type RunTool, runTool } from "./run-tool.ts"
import {
  DEFAULT_APPS_URI,
  isOurChoice,
  registryBytesOf,
  registryFileOf,
  USER_CHOICE_QUERY,
} from "./windows-registry.ts"

export interface DefaultBrowserOptions {
  readonly platform: NodeJS.Platform
  readonly environment: Environment
  readonly home: string
  readonly launcher: Launcher
  readonly openWithSystem: (address: string) => void
  /**
   * Left out, it is the real `runTool`; the tests put a recorder in its place.
   */
  readonly run?: RunTool
}

type DefaultBrowser = Pick<Desktop["Service"], "isDefaultBrowser" | "makeDefaultBrowser" | "defaultBrowserRoute">

/**
 * Not all of this waits for a call: the name is settled and the entry renewed while the object is
 * built, so that happens on each start.
 */
const onLinux = ({ environment, home, launcher, run = runTool }: DefaultBrowserOptions): DefaultBrowser => {
  // An empty variable counts as unset, here and in the two lines below.
  const dataHome = environment.XDG_DATA_HOME || join(home, ".local", "share")
  const dataFolders = [dataHome, ...(environment.XDG_DATA_DIRS || "/usr/local/share:/usr/share").split(":")]
  const given = environment.CHROME_DESKTOP || DESKTOP_ENTRY
  // In an editor's terminal it is the editor's own entry, which the desktop's tool would make the browser.
  const isOthers = dataFolders.some((folder) => startsOther(entryPath(folder, given)))
  // With `CHROME_DESKTOP` set to `editor.desktop` and such an entry of another program in a data
  // folder, the name becomes `vesk.desktop`. A name that no folder holds is kept.
  const name = isOthers ? DESKTOP_ENTRY : given
  const entry = entryPath(dataHome, name)
  try {
    // A failure here must not stop the start, so it is only reported.
    renewEntry(entry, launcher)
  } catch (cause) {
    console.error("The entry in the desktop's menu stays as it was", cause)
  }

  return {
    defaultBrowserRoute: "Direct",
    isDefaultBrowser: Effect.sync(() => chosenHandler(environment, home, "https") === name),
    makeDefaultBrowser: Effect.gen(function* () {
      // Asked anew on each call, as a package may have come or gone since the start. The entry is
      // written before `xdg-mime` names it, so the choice doesn't point to nothing.
      const isPackaged = dataFolders.some((folder) => isForeign(entryPath(folder, name)))
      if (!isPackaged)
        yield* Effect.try({ try: () => writeEntry(entry, desktopEntryOf(launcher)), catch: (cause) => cause })
      for (const scheme of ["http", "https"]) yield* run("xdg-mime", "default", name, `x-scheme-handler/${scheme}`)
      // Tells desktops with settings of their own. Links come here already, and it can take many seconds.
      yield* Effect.forkDetach(run("xdg-settings", "set", "default-web-browser", name), { startImmediately: true })
    }).pipe(Effect.catch((cause) => Effect.logError("Could not make Vesk the default web browser", cause))),
  }
}

const onWindows = ({ launcher, openWithSystem, run = runTool }: DefaultBrowserOptions): DefaultBrowser => {
  // The first word of the command is the program and the others go before the link.
  const [exe = "", ...args] = launcher.command
  // The folder must last until `reg` has read the file, so the import runs inside the use step,
  // and the folder goes whether or not it succeeded. An error is logged here, which lets
  // `makeDefaultBrowser` go on to open the settings.
  const register = Effect.acquireUseRelease(
    Effect.try(() => mkdtempSync(join(tmpdir(), "vesk-default-"))),
    (folder) => {
      const file = join(folder, "vesk.reg")
      return Effect.andThen(
        Effect.try(() => writeFileSync(file, registryBytesOf(registryFileOf(exe, args)))),
        run("reg", "import", file),
      )
    },
    (folder) => Effect.sync(() => rmSync(folder, { recursive: true, force: true })),
  ).pipe(
    Effect.catch((cause) => Effect.logError("Vesk could not register as a browser", cause)),
    Effect.withSpan("Desktop.registerOnWindows"),
  )
  return {
    defaultBrowserRoute: "Settings",
    isDefaultBrowser: Effect.map(
      run("reg", ...USER_CHOICE_QUERY),
      ({ output, succeeded }) => succeeded && isOurChoice(output),
    ),
    makeDefaultBrowser: Effect.andThen(
      register,
      Effect.sync(() => openWithSystem(DEFAULT_APPS_URI)),
    ),
  }
}

/** Only an application can be chosen for links there, so the browser makes one that hands them over. */
const onMac = ({ home, launcher, run = runTool }: DefaultBrowserOptions): DefaultBrowser => {
  // This path is both where the application is built and what the system's answer is compared
  // with, so the two must stay the same.
  const application = join(home, "Applications", "Ferrune Browser.app")
  const isChosen = Effect.map(run(...WHO_OPENS_LINKS), ({ output }) => output.trim() === application)
  return {
    defaultBrowserRoute: "Direct",
    // Most people never chose it, and this is asked each time that the window comes to the front.
    isDefaultBrowser: Effect.suspend(() => (existsSync(application) ? isChosen : Effect.succeed(false))),
    makeDefaultBrowser: Effect.gen(function* () {
      // The user's own Applications folder may not exist yet; when it does, `recursive` makes this
      // no error.
      yield* Effect.try({ try: () => mkdirSync(dirname(application), { recursive: true }), catch: (cause) => cause })
      // The steps run one after another and the first that doesn't succeed ends the work, so a
      // broken build isn't offered as the default. The log then names the tool that failed.
      for (const step of stepsToDefault(application, launcher))
        if (!(yield* run(...step)).succeeded) yield* Effect.fail(`${step[0]} failed`)
    }).pipe(Effect.catch((cause) => Effect.logError("Could not make Vesk the default web browser", cause))),
  }
}

/** Whether the system opens web links here, and how it comes to do so. */
export const makeDefaultBrowser = (options: DefaultBrowserOptions): DefaultBrowser => {
  if (options.platform === "win32") return onWindows(options)
  if (options.platform === "linux") return onLinux(options)
  if (options.platform === "darwin") return onMac(options)
  // On other systems the answer is a plain no and the request does nothing, so callers need no
  // check of the platform.
  return { defaultBrowserRoute: "Direct", isDefaultBrowser: Effect.succeed(false), makeDefaultBrowser: Effect.void }
}
