/*
 * Joins the functions that work on the user's own machine into one object and gives them what they
 * need from the browser. The home and downloads folders are looked up once, when the object is
 * made, and shared by the members built from them. The backup functions are spread in beside the
 * others, so a member of the same name further down would replace one of them.
 */
import { dirname, join } from "node:path"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { TitledWindows } from "../titled-windows/titled-windows.ts"
import { makeBackups } from "./backups.ts"
import { installApplication } from "./desktop-launcher.ts"
import { discoverProjects } from "./development-servers.ts"
import { makeLocalUpdate } from "./local-update.ts"
import { makePreviews } from "./preview-window.ts"

/** What the assistant does on the user's own machine. */
export const localDeskOf = (
  browser: Pick<Cores, "desktop" | "downloads" | "engine" | "now" | "storage" | "window">,
  windows: TitledWindows,
) => {
  const { desktop, engine } = browser
  const home = desktop.path("home")
  const downloads = desktop.path("downloads")
  const backups = makeBackups({
    now: browser.now,
    // Where the desktop can't ask, it goes where saved pictures go.
    chooseNewFile: (title, name, filter) =>
      Effect.catch(desktop.chooseNewFile(title, join(home, name), filter), () =>
        Effect.as(browser.storage.makeDirectory(downloads), join(downloads, name)),
      ),
    written: (file) => {
      // Only a file directly in the downloads folder is added to the list of downloads, whether
      // the user chose that place or the fallback did.
      if (dirname(file) === downloads) browser.downloads.addFile(file, null)
    },
    pickFile: (picker) => desktop.pickFile(browser.window.host, picker),
  })
  return {
    ...backups,
    preview: makePreviews({ engine, windows }),
    localUpdate: makeLocalUpdate(home, process.execPath),
    discoverProjects: () => discoverProjects(join(home, ".local", "share", "zint", "quarn-native")),
    installApplication: (id: string) => installApplication(id, home, process.execPath),
  }
}
