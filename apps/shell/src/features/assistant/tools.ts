import { join } from "node:path"
import { type AgencyReply, Channel, makerAddresses, manageOrigin, supportUrl } from "@ferrune/protocol"
import type { Cores } from "../../core/cores.ts"
import type { Feature } from "../../core/feature.ts"
import { hearMainDocument } from "../../core/state/channels.ts"
import type { TabRecord } from "../../core/state/records.ts"
import { serviceFetchOf } from "../workspace/in-browser.ts"
import { makeAssistant } from "./assistant.ts"
import { captureOperations, type Share } from "./capture-operations.ts"
import { shareCapture } from "./capture-sharing.ts"
import { makeConsoleOperation } from "./console-operation.ts"
import { type Desk, deskOperations } from "./desk-operations.ts"
import { pageOperations } from "./page-operations.ts"
import { serviceOperations } from "./service-operations.ts"
import { settingsOperations } from "./settings-operations.ts"
import { onShownPage } from "./shown-page.ts"
import { tabOperations } from "./tab-operations.ts"

type Around = Pick<
  Cores,
  | "commands"
  | "desktop"
  | "downloads"
  | "overlays"
  | "profiles"
  | "runFork"
  | "storage"
  | "tabs"
  | "uiHost"
  | "userData"
  | "window"
>

const sharingOf = ({ desktop, window }: Pick<Cores, "desktop" | "window">): Share | undefined => {
  const host = URL.parse(makerAddresses.share)?.host
  if (host === undefined) return undefined
  const tool = join(desktop.path("home"), ".local", "bin", "ferrune-shot")
  return (png) => shareCapture({ tool, host, ask: window.ask }, png)
}

/** Control+K in a page goes to the command field of the sidebar, where there is one. */
const takesCommandKey = (browser: Around, reply: (reply: AgencyReply) => void) => (tab: TabRecord, key: string) => {
  const isFree =
    browser.overlays.shown === null && browser.tabs.editingCapture === null && browser.tabs.fullScreenTab === null
  if (key !== "FerruneCommand" || manageOrigin === "" || !isFree) return false
  if (browser.profiles.shown.private || browser.tabs.active() !== tab) return false
  if (!browser.window.prefs.sidebarVisible) browser.window.toggleSidebar()
  browser.window.ui.page.focus()
  // The keyboard is given at the end of this turn, and would be taken from a field that had it before.
  queueMicrotask(() => reply({ id: "command", ok: true, message: "open" }))
  return true
}

/** Answers the workspace tools of the interface. */
export const assistantOf = (browser: Around, workspace: () => string, desk: Desk): Feature => {
  const reply = (sent: AgencyReply) => browser.window.ui.page.send(Channel.agencyReply, sent)
  const onPage = onShownPage(browser, workspace)
  const { Console, stop: stopConsole } = makeConsoleOperation(onPage)
  const [management, support] = [manageOrigin, supportUrl].map((address) => serviceFetchOf(browser, address))
  const assistant = makeAssistant({
    shownProfile: () => browser.profiles.shown,
    workspace,
    tearingDown: browser.window.tearingDown,
    editingCapture: () => browser.tabs.editingCapture,
    stopEditing: () => {
      browser.tabs.editingCapture = null
      browser.window.layout()
    },
    operations: {
      ...serviceOperations({ management, support, shownProfile: () => browser.profiles.shown, onPage }),
      ...settingsOperations(browser),
      ...tabOperations(browser, onPage),
      ...pageOperations(browser, onPage),
      ...captureOperations(browser, onPage, sharingOf(browser)),
      ...deskOperations(desk),
      Console,
    },
    reply,
    runFork: browser.runFork,
  })
  hearMainDocument(browser, Channel.agency, assistant.answer)
  // A document that begins anew knows nothing of a recording.
  hearMainDocument(browser, Channel.ready, stopConsole)
  return { pageKey: takesCommandKey(browser, reply) }
}
