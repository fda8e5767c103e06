import { type AgencyReply, Channel } from "@ferrune/protocol"
import type { Feature } from "../../core/feature.ts"
import { hearMainDocument } from "../../core/state/channels.ts"
import type { TabRecord } from "../../core/state/records.ts"
import { late } from "../../process/late.ts"
import type { OfflinePages } from "../offline-pages/offline-pages.ts"
import type { TitledWindows } from "../titled-windows/titled-windows.ts"
import type { Around } from "./tools.ts"

/** Both keys, as in pages. */
const COMMAND_KEYS = ["Ctrl+K", "Cmd+K"]

/** Control+K goes to the command field of the sidebar, which a private profile has none of. */
const commandKey = (browser: Around, reply: (reply: AgencyReply) => void) => {
  const openCommands = (): boolean => {
    const isFree =
      browser.overlays.shown === null && browser.tabs.editingCapture === null && browser.tabs.fullScreenTab === null
    if (!isFree || browser.profiles.shown.private) return false
    browser.window.showSidebar()
    browser.window.ui.page.focus()
    // The keyboard is given at the end of this turn, and would be taken from a field that had it before.
    queueMicrotask(() => reply({ id: "command", ok: true, message: "open" }))
    return true
  }
  return {
    pageKey: (tab: TabRecord, key: string) =>
      key === "FerruneCommand" && browser.tabs.active() === tab && openCommands(),
    shortcuts: COMMAND_KEYS.map((accelerator) => ({
      accelerator,
      run: () => void (browser.windows.focusedWindow() === browser.window.host && openCommands()),
    })),
  }
}

export const assistantOf = (
  browser: Around,
  workspace: () => string,
  offlinePages: OfflinePages,
  windows: TitledWindows,
): Feature => {
  const reply = (sent: AgencyReply) => browser.window.ui.page.send(Channel.agencyReply, sent)
  const tools = late(async () =>
    (await import("./tools.ts")).makeTools(browser, workspace, offlinePages, windows, reply),
  )
  hearMainDocument(
    browser,
    Channel.agency,
    tools.calling(({ answer }) => answer),
  )
  // A document that begins anew knows nothing of a recording.
  hearMainDocument(browser, Channel.ready, () => tools.ifLoaded()?.stopConsole())
  return commandKey(browser, reply)
}
