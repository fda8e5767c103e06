import { join } from "node:path"
import { inspect } from "node:util"
import { type Application, Chromium } from "@ferrune/platform/startup"
import { MAIN_WINDOW_SIZE } from "./core/window/main-window-size.ts"
import { INTERFACE_DOCUMENT } from "./engine/chromium/interface-document.ts"
import { DESKTOP_ENTRY, keepLaunches, makeApplication } from "./engine/desktop/application.ts"
import { failToStart } from "./process/fatal.ts"
import { isWritable } from "./process/is-writable.ts"
import { keepRunLog } from "./process/run-log.ts"
import { spareHighestCompiler } from "./process/spare-compiler.ts"
import type { Parts } from "./runtime.ts"

/** This build neither reports anything nor replaces itself, whatever it is told. */
const keepToItself = () => Object.assign(process.env, { VESK_TELEMETRY: "0", VESK_UPDATES: "0" })

/** After `su` it is another user's, where neither this process nor Chromium can write. */
const leaveForeignFolder = () => {
  if (!isWritable(process.env.XDG_RUNTIME_DIR ?? "")) delete process.env.XDG_RUNTIME_DIR
}

const launch = async (application: Application, loadParts?: () => Promise<Parts>): Promise<void> => {
  const onLaunch = keepLaunches(application)
  if (!(await application.lockInstance())) return application.exit(0)
  keepRunLog(application.path("logs"))

  // It takes the longest, so everything else is loaded while it starts.
  const chromium = await Chromium.launch({
    profileFolder: join(application.path("userData"), "Chromium"),
    interfaceFiles: join(import.meta.dirname, "..", "..", "ui", "dist"),
    // A mod that never rests holds up no other.
    separateSchemes: ["vesk-widget"],
    interfaceUrl: process.env.VESK_UI_URL || undefined,
    firstWindow: (process.env.VESK_WINDOW || "shown") === "shown" ? MAIN_WINDOW_SIZE : undefined,
    firstFile: INTERFACE_DOCUMENT,
    desktopEntry: DESKTOP_ENTRY,
  })
  const { run } = await import("./runtime.ts")
  run({ application, chromium, onLaunch }, await loadParts?.())
  spareHighestCompiler()
}

/** Starts the browser, unless it runs already: then that one hears what this start was asked for. */
export const start = async (loadParts?: () => Promise<Parts>): Promise<void> => {
  keepToItself()
  leaveForeignFolder()
  const application = makeApplication()
  try {
    await launch(application, loadParts)
  } catch (cause) {
    failToStart(application, inspect(cause))
  }
}
