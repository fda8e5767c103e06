/*
 * Connects the assistant to one browser. It gathers the groups of operations, gives each the parts
 * of the browser it works on, and listens to the main document of the interface: requests on the
 * agency channel go to `assistant.answer`, and replies leave through the one `reply`, which the
 * command key uses too. What can change, such as the shown profile or the edited capture, is
 * passed as a function, so that it is read at the time of use.
 */
import { dirname, join } from "node:path"
import { type AgencyReply, Channel, makerAddresses, manageOrigin, supportUrl } from "@ferrune/protocol"
import { Effect } from "effect"
import { hearMainDocument } from "../browser/channels.ts"
import type { BrowserContext } from "../browser/context.ts"
import { presentWindow } from "../browser/present-window.ts"
import type { TabRecord } from "../browser/records.ts"
import type { Feature } from "../feature.ts"
import { makeBackups } from "../local-desk/backups.ts"
import { installApplication } from "../local-desk/desktop-launcher.ts"
import { discoverProjects } from "../local-desk/development-servers.ts"
import { makeLocalUpdate } from "../local-desk/local-update.ts"
import { makePreviews } from "../local-desk/preview-window.ts"
import type { OfflinePages } from "../offline-pages/offline-pages.ts"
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

/**
 * Builds the operations on the user's own machine. The home and downloads folders are looked up
 * once and shared by the backups, the local update, the project search and the installer.
 */
const deskOf = (browser: BrowserContext, { catalogue, launch }: OfflinePages): Desk => {
  const { desktop, window, engine, windows, runFork, scope } = browser
  const home = desktop.path("home")
  const downloads = desktop.path("downloads")
  const backups = makeBackups({
    now: browser.now,
    // Where the desktop can't ask, it goes where saved pictures go.
    chooseNewFile: (title, name, filter) =>
      Effect.catch(desktop.chooseNewFile(title, join(home, name), filter), () => Effect.succeed(join(downloads, name))),
    // Only a file directly in the downloads folder joins the list of downloads; `dirname` gives
    // the immediate parent, so one saved in a subfolder or elsewhere stays out.
    written: (file) => {
      if (dirname(file) === downloads) browser.downloads.addFile(file, null)
    },
    pickFile: (picker) => desktop.pickFile(window, picker),
  })
  // The type is taken from the parameter of `makePreviews`, so the two can't drift apart.
  // `browser.windowMode` is read as each preview is presented.
  const present: Parameters<typeof makePreviews>[0]["present"] = (shown) => presentWindow(shown, browser.windowMode)
  return {
    ...backups,
    catalogue,
    launch,
    preview: makePreviews({ engine, windows, runFork, scope, present }),
    localUpdate: makeLocalUpdate(home, process.execPath),
    discoverProjects: () => discoverProjects(join(home, ".local", "share", "zint", "quarn-native")),
    installApplication: (id) => installApplication(id, home, process.execPath),
  }
}

/**
 * `URL.parse` gives null for an address it can't read, where `new URL` would throw; the capture
 * operations then get undefined in place of a way to share.
 */
const sharingOf = ({ desktop, window }: BrowserContext): Share | undefined => {
  const host = URL.parse(makerAddresses.share)?.host
  if (host === undefined) return undefined
  const tool = join(desktop.path("home"), ".local", "bin", "ferrune-shot")
  return (png) => shareCapture({ tool, host, ask: (box) => desktop.ask(window, box) }, png)
}

/** Control+K in a page goes to the command field of the sidebar, where there is one. */
const takesCommandKey =
  (browser: BrowserContext, reply: (reply: AgencyReply) => void) => (tab: TabRecord, key: string) => {
    // An open overlay, a capture being edited or a tab in full screen keeps the key from being
    // taken.
    const isFree = browser.overlays.shown === null && browser.editingCapture === null && browser.fullScreenTab === null
    if (key !== "FerruneCommand" || manageOrigin === "" || !isFree) return false
    // A key that comes from a tab other than the shown one must not move the focus.
    if (browser.profile.private || browser.shownTab() !== tab) return false
    // The toggle runs only while the sidebar is hidden, as it would otherwise hide the very field
    // that is wanted. All refusals come before this first effect, so false means that nothing was
    // changed.
    if (!browser.prefs.sidebarVisible) browser.toggleSidebar()
    browser.ui.page.focus()
    reply({ id: "command", ok: true, message: "open" })
    return true
  }

/** Answers the workspace tools of the interface. */
export const assistantOf = (browser: BrowserContext, workspace: () => string, offlinePages: OfflinePages): Feature => {
  const reply = (sent: AgencyReply) => browser.ui.page.send(Channel.agencyReply, sent)
  const onPage = onShownPage(browser, workspace)
  // `Console` joins the operations below, while its `stop` is kept for the moment the document
  // starts again.
  const { Console, stop: stopConsole } = makeConsoleOperation(onPage)
  // `map` keeps the order, so the names on the left must follow that of the addresses.
  const [management, support] = [manageOrigin, supportUrl].map((address) => serviceFetchOf(browser, address))
  const assistant = makeAssistant({
    shownProfile: () => browser.profile,
    workspace,
    tearingDown: browser.tearingDown,
    editingCapture: () => browser.editingCapture,
    // The field is cleared before the layout is redone, so that the layout no longer finds a
    // capture being edited.
    stopEditing: () => {
      browser.editingCapture = null
      browser.layout()
    },
    operations: {
      ...serviceOperations({ management, support, shownProfile: () => browser.profile, onPage }),
      ...settingsOperations(browser),
      ...tabOperations(browser, onPage),
      ...pageOperations(browser, onPage),
      ...captureOperations(browser, onPage, sharingOf(browser)),
      ...deskOperations(deskOf(browser, offlinePages)),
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
