/*
 * Ties actions to the overlays they open. Most leave it to `toggleOverlay` or `openOverlay`, while
 * the theme editor and the downloads check what is open themselves, because they also need the
 * sidebar to be visible.
 */
import type { BrowserContext } from "../context.ts"
import type { Handlers } from "./handlers.ts"

/** What opens over the window. */
export const overlayActions = (browser: BrowserContext) => {
  // A bare toggle would hide a sidebar that is already there.
  const showSidebar = () => {
    if (!browser.prefs.sidebarVisible) browser.toggleSidebar()
  }

  return {
    ShowArchive: () => browser.toggleOverlay({ _tag: "Archive" }),
    EditTheme: () => {
      if (browser.overlay?._tag === "ThemeEditor") return browser.closeOverlay()
      showSidebar()
      browser.openOverlay({ _tag: "ThemeEditor" })
    },
    ShowDownloads: () => {
      // Only the expanded list counts as open here: if the small one is showing, the action goes
      // on and opens it expanded.
      if (browser.overlay?._tag === "Downloads" && browser.overlay.expanded) return browser.closeOverlay()
      showSidebar()
      browser.openDownloads(null, true)
    },
    ShowShortcuts: () => browser.toggleOverlay({ _tag: "Shortcuts" }),
    ShowSettings: () => browser.toggleOverlay({ _tag: "Settings", section: null }),
    ClearBrowsingData: () => browser.openOverlay({ _tag: "Settings", section: "Privacy" }),
    ManageExtensions: () => browser.openOverlay({ _tag: "Settings", section: "Extensions" }),
    SendFeedback: () => browser.toggleOverlay({ _tag: "Feedback", sending: false, failed: false }),
  } satisfies Partial<Handlers>
}
