/*
 * Opens the panels that lie over the window; most actions close their panel again when it is
 * already shown, while those that lead to a section of the settings only open it.
 */
import type { Cores } from "../../cores.ts"
import type { Handlers } from "./handlers.ts"

/** What opens over the window. */
export const overlayActions = (browser: Cores) =>
  ({
    ShowArchive: () => browser.overlays.toggle({ _tag: "Archive" }),
    EditTheme: () => {
      if (browser.overlays.shown?._tag === "ThemeEditor") return browser.overlays.close()
      browser.window.showSidebar()
      browser.overlays.open({ _tag: "ThemeEditor" })
    },
    ShowDownloads: () => {
      // A list of downloads that is shown but not expanded is opened in full instead of closed, so
      // it takes a second call to close it.
      if (browser.overlays.shown?._tag === "Downloads" && browser.overlays.shown.expanded)
        return browser.overlays.close()
      browser.window.showSidebar()
      browser.overlays.openDownloads(null, true)
    },
    ShowShortcuts: () => browser.overlays.toggle({ _tag: "Shortcuts" }),
    ShowSettings: () => browser.overlays.toggle({ _tag: "Settings", section: null }),
    // Opened, not toggled, so asking for a section while the settings are open leads there and
    // does not close them.
    ClearBrowsingData: () => browser.overlays.open({ _tag: "Settings", section: "Privacy" }),
    ManageExtensions: () => browser.overlays.open({ _tag: "Settings", section: "Extensions" }),
    ChangeAppIcon: () => browser.overlays.open({ _tag: "Settings", section: "Appearance" }),
    SendFeedback: () => browser.overlays.toggle({ _tag: "Feedback", sending: false, failed: false }),
  }) satisfies Partial<Handlers>
