/*
 * Shows the application's icon in the macOS dock, from a folder beside the packaged resources or
 * in the source tree.
 */
import { join } from "node:path"
import type { Cores } from "../cores.ts"
import { DOCK_ICONS_DIR, dockIconFile } from "./app-icon.ts"

export const makeAppIcon = (browser: Cores) => {
  const { desktop } = browser
  const folder = join(
    desktop.isPackaged ? desktop.resourcesPath : join(import.meta.dirname, "..", ".."),
    DOCK_ICONS_DIR,
  )
  // Set once an icon was really replaced. From then on "Default" needs a file of its own, even
  // when packaged.
  let changed = false

  return {
    showAppIcon: () => {
      if (process.platform !== "darwin") return
      const file = dockIconFile({
        icon: browser.window.prefs.appIcon,
        scheme: desktop.appearance(),
        changed,
        packaged: desktop.isPackaged,
      })
      if (file !== undefined && desktop.setDockIcon(join(folder, file))) changed = true
    },
  }
}
