import { join } from "node:path"
import { Desktop, DesktopFailed, type FilePicker, type HostWindow, type MenuItem } from "@ferrune/engine"
import {
  applicationMemory,
  chooseFile,
  chooseNewFile,
  makeDockIcon,
  moveToTrash,
  openWithSystem,
  revealFile,
  SystemAppearance,
  systemMemory,
  timeOfDrawing,
  type Windows,
  writePicture,
  writeText,
} from "@ferrune/platform"
import { Effect, Layer, Queue, Stream } from "effect"
import { startQuitDeadline } from "../../process/quit-deadline.ts"
import { ChromiumPlatform } from "../chromium/chromium-platform.ts"
import { windows as natives } from "../chromium/natives.ts"
import { makeDefaultBrowser } from "./default-browser/default-browser.ts"
import type { Launcher } from "./default-browser/desktop-entry.ts"
import { makeMenus } from "./native-menus.ts"
import { pixelsOf, thumbnailOf } from "./pictures.ts"
import { questions, showPageDialog } from "./questions.ts"
import { makeQuitProtocol } from "./quit-protocol.ts"

const orFail = <Result>(work: (signal: AbortSignal) => Promise<Result>): Effect.Effect<Result, DesktopFailed> =>
  Effect.tryPromise({ try: work, catch: (cause) => new DesktopFailed({ cause }) })

const changesOf = (appearance: SystemAppearance): Stream.Stream<void> =>
  Stream.callback((queue) =>
    Effect.acquireRelease(
      Effect.sync(() => appearance.on("changed", () => Queue.offerUnsafe(queue, undefined))),
      (stop) => Effect.sync(stop),
    ),
  )

type Clipboard = Pick<Desktop["Service"], "writeText" | "writePng">

const makeClipboard = (windows: Windows): Clipboard => ({
  writeText: async (text) => {
    try {
      await writeText(windows, text)
      return true
    } catch (cause) {
      console.error("Text could not be copied", cause)
      return false
    }
  },
  writePng: (png) => orFail(() => writePicture(windows, png)),
})

/** Only macOS has a menu of its own for passing an address on. */
const sharing = (url: string, { writeText }: Clipboard): ReadonlyArray<MenuItem> => [
  { _tag: "Action", label: "Copy Link", run: () => void writeText(url) },
  { _tag: "Action", label: "Send by Email…", run: () => openWithSystem(`mailto:?body=${encodeURIComponent(url)}`) },
]

/** Chromium's chooser can't say what to choose, so a box does before it opens. */
const pickFile = Effect.fnUntraced(function* (window: HostWindow, { title, message, button, filter }: FilePicker) {
  const box = { kind: "Info", message: title, detail: message, buttons: [button, "Cancel"], cancelButton: 1 } as const
  if (message !== "" && (yield* questions.ask(window, box)) !== 0) return undefined
  return yield* Effect.promise(() => chooseFile(natives.nativeOf(window), filter.extensions))
})

/** How this very browser is started again, for a link from another program. */
const launcher: Launcher = {
  command: [process.execPath, ...process.execArgv, ...process.argv.slice(1, 2)],
  environment: Object.fromEntries(
    ["VESK_PROFILE_DIR", "FERRUNE_CHROMIUM"].flatMap((name) => {
      const value = process.env[name]
      return value ? [[name, value]] : []
    }),
  ),
  icon: join(import.meta.dirname, "..", "..", "..", "..", "ui", "dist", "icon.svg"),
}

const makeDesktop = Effect.gen(function* () {
  const platform = yield* ChromiumPlatform
  const { application, windows, pages } = platform
  const appearance = new SystemAppearance(windows)
  const menus = makeMenus(platform)
  const clipboard = makeClipboard(windows)
  pages.dialogHandler = showPageDialog

  return Desktop.of({
    ...questions,
    ...menus,
    ...clipboard,
    ...makeQuitProtocol(application, startQuitDeadline),
    memory: systemMemory,
    processMemory: applicationMemory,
    drawn: Effect.orElseSucceed(
      Effect.tryPromise(() => timeOfDrawing(windows.chromium.devtools)),
      () => Number.NaN,
    ),
    setShortcuts: (shortcuts) => windows.shortcuts.set(shortcuts),
    pickFile,
    chooseNewFile: (title, path, filter) => orFail((signal) => chooseNewFile(title, path, filter, signal)),
    share: (window, url, x, y) => menus.popup(sharing(url, clipboard), window, x, y),
    openPath: openWithSystem,
    openOutside: openWithSystem,
    reveal: revealFile,
    trash: (path) => orFail(() => moveToTrash(path)),
    thumbnail: thumbnailOf,
    pixels: pixelsOf,
    path: (folder) => application.path(folder),
    hasDisplay: !platform.chromium.isHeadless,
    isPackaged: false,
    version: application.version,
    resourcesPath: application.path("userData"),
    appearance: () => (appearance.isDark ? "Dark" : "Light"),
    prefersReducedMotion: () => appearance.isMotionReduced,
    appearanceChanges: changesOf(appearance),
    setDockIcon: makeDockIcon(windows.chromium),
    // What only applications of macOS itself can tell or hear.
    downloadFinished: () => {},
    resigned: Stream.empty,
    ...makeDefaultBrowser({
      platform: process.platform,
      environment: process.env,
      home: application.path("home"),
      launcher,
      openWithSystem,
    }),
  })
})

export const desktopLayer = Layer.effect(Desktop, makeDesktop)
