/*
 * Narrows the browser's context down to the calls that the rest of the main process gets, and
 * names them as an Effect service. browserInterface builds the object: some members are the
 * context's own functions handed on, others are wrapped to leave out private profiles, to fix an
 * argument or to register a listener. Two helpers supply the members for tabs and for sessions and
 * are spread in last. The wrappers keep nothing themselves and read the context on each call, so
 * their answers follow the shown profile when it changes.
 */
import type { ControlError } from "@ferrune/control"
import type { ExtensionInstallFailed, ExtensionLog, HostWindow, Page, Session } from "@ferrune/engine"
import type {
  ActionId,
  Boost,
  BoostId,
  BrowserState,
  GroupId,
  ShellCommand,
  SignInPrompt,
  TabId,
  TabZone,
} from "@ferrune/protocol"
import { Context, type Effect } from "effect"
import { agentView } from "../features/control/agent-view.ts"
import type { PictureGuard } from "../features/driving/guarded-picture.ts"
import type { ModHost } from "../features/mods/mod-host.ts"
import { tellingCapture } from "./commands/actions/shown-page-actions.ts"
import type { BrowserContext, DownloadGate } from "./context.ts"
import type { ActionSource, SidebarOperations, SiteOperations, TabOperations } from "./operations.ts"
import type { PopupListener } from "./profiles/operations.ts"

/**
 * Takes one registration back. Calling it a second time does nothing, unless the same listener was
 * added again in between.
 */
type Remove = () => void

type Sites = Pick<
  SiteOperations,
  "setSitePermission" | "zoomSite" | "setSiteMuted" | "clearSiteData" | "setExtensionPinned" | "clickExtensionButton"
>
type Sidebar = Pick<SidebarOperations, "move" | "createGroup" | "addToGroup" | "ungroup" | "groupOf">

/** What the rest of the main process may ask of the browser. Nothing here shows an agent a private profile. */
export interface BrowserInterface extends Sites, Sidebar, Pick<TabOperations, "select" | "setAgent"> {
  readonly runUserAction: (action: ActionId, from: ActionSource) => void
  readonly runAgentAction: (action: ActionId) => void
  /** As the action of that name does, once the guard lets the picture through. */
  readonly takeScreenshot: (guard: PictureGuard) => Effect.Effect<void, ControlError>
  readonly requestQuit: () => void
  readonly run: (command: ShellCommand) => void
  readonly state: () => BrowserState
  readonly agentState: () => BrowserState
  readonly agentControlOn: () => boolean
  readonly privateOnScreen: () => boolean
  /** Also of a sleeping tab, which stays asleep. Agents know no private ones. */
  readonly hasTab: (id: TabId) => boolean
  /** Also of one without tabs, which no state shows. */
  readonly hasGroup: (id: GroupId) => boolean
  readonly window: HostWindow
  readonly onPopup: (listener: PopupListener) => Remove
  readonly session: () => Session
  readonly sessionOf: (id?: TabId) => Session
  readonly contentsOf: (id: TabId) => Page | undefined
  /** The name and password that the tab's site waits for. */
  readonly signInOf: (id: TabId) => Pick<SignInPrompt, "id" | "host"> | undefined
  /** The question whether to trust the certificate of that address. */
  readonly trustQuestionFor: (url: string) => object | undefined
  readonly hasTabs: () => boolean
  readonly activeTabId: () => TabId | null
  readonly openTab: (url: string, activate: boolean, zone: TabZone) => TabId
  readonly selectTabAt: (index: number) => void
  readonly selectProfileAt: (index: number) => void
  readonly close: (id: TabId) => void
  /**
   * Takes the type of the operation's first parameter only, so callers cannot pass what else the
   * operation accepts.
   */
  readonly closeGroup: (id: Parameters<SidebarOperations["closeGroup"]>[0]) => void
  readonly boosts: () => ReadonlyArray<Boost>
  /** The boost of exactly this host, or a new one that is not saved yet. */
  readonly boostForHost: (host: string) => Boost
  readonly saveBoost: (boost: Boost) => void
  readonly deleteBoost: (id: BoostId) => void
  /** The shown profile's; a private one has none. */
  readonly mods: () => ModHost | undefined
  readonly installExtension: (id: string) => Effect.Effect<boolean, ExtensionInstallFailed>
  readonly uninstallExtension: (id: string) => void
  /** Whose page or file has that address, in any profile. */
  readonly extensionAt: (url: string) => string | undefined
  readonly extensionLogs: (id: string, since: number) => ReadonlyArray<ExtensionLog>
  /** There is one gate at a time. */
  readonly onDownload: (gate: DownloadGate) => void
  readonly onChange: (listener: () => void) => Remove
  readonly onStopAgents: (listener: () => void) => Remove
}

/**
 * The key under which the layer provides the interface and by which other effects ask for it.
 */
export class Browser extends Context.Service<Browser, BrowserInterface>()("vesk/Browser") {}

/**
 * Works on the set that it is given, which the context owns and shares. A function that is added
 * twice is held once, so the first of its two removers takes it out for both.
 */
const adding =
  <Listener>(listeners: Set<Listener>) =>
  (listener: Listener): Remove => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }

const tabsOfInterface = (browser: BrowserContext) => {
  // An id that belongs to no tab gives false here, not true. That is why hasTab also has to look
  // the id up, while contentsOf can leave unknown ids to the context.
  const isPrivateTab = (id: TabId) => browser.tabs.get(id)?.profile.private === true
  return {
    // One private tab is enough to deny the whole group. A group without tabs passes, since some()
    // is false on an empty list.
    hasGroup: (id) => browser.groups.some((group) => group.id === id && !group.tabs.some(isPrivateTab)),
    hasTab: (id) => browser.tabs.has(id) && !isPrivateTab(id),
    // Waking a private tab would tell that it is there.
    contentsOf: (id) => (isPrivateTab(id) ? undefined : browser.contentsOf(id)),
    signInOf: (id) => browser.permissions.signIns.first(id),
    trustQuestionFor: (url) => browser.permissions.trustQuestionFor(url),
    hasTabs: () => browser.tabs.size > 0,
    // Null while a private profile is on screen, even though that profile may well have an active
    // tab.
    activeTabId: () => (browser.profile.private ? null : browser.profile.activeTabId),
    // The tab goes into the profile on screen at the time of the call. The mark is set once the
    // context has returned the tab, so code that runs during the opening cannot rely on it yet.
    openTab: (url, activate, zone) => {
      const tab = browser.openTab(browser.profile, url, activate, zone)
      tab.openedByAgent = true
      return tab.id
    },
    select: browser.select,
    selectTabAt: browser.selectTabAt,
    selectProfileAt: browser.selectProfileAt,
    // The flag is fixed to false for tabs as for groups; callers of the interface have no say in
    // it.
    close: (id) => browser.close(id, false),
    closeGroup: (id) => browser.closeGroup(id, false),
    move: browser.move,
    createGroup: browser.createGroup,
    addToGroup: browser.addToGroup,
    ungroup: browser.ungroup,
    groupOf: browser.groupOf,
  } satisfies Partial<BrowserInterface>
}

const sessionsOfInterface = (browser: BrowserContext) => {
  // A function instead of a value, because another profile may be shown later. Read once, this
  // would stay with the profile that was shown when the interface was built.
  const extensions = () => browser.profile.session.extensions
  return {
    session: () => browser.profile.session,
    // Without an id, or with the id of no tab, the shown profile counts as the owner. A private
    // owner is then swapped for the public profile, so naming a private tab yields the public
    // session and not an error.
    sessionOf: (id) => {
      const owner = (id && browser.tabs.get(id)?.profile) ?? browser.profile
      return (owner.private ? browser.publicProfile() : owner).session
    },
    // Goes to the public profile whatever is on screen, so an installation never lands in a
    // private profile that happens to be shown.
    installExtension: (id) => browser.publicProfile().session.extensions.install(id),
    uninstallExtension: (id) => extensions().uninstall(id),
    // Every profile's session is asked, and the first answer that is not empty wins in the order
    // of the profiles. Undefined means that none of them owns the address.
    extensionAt: (url) => browser.profiles.map(({ session }) => session.extensions.ownerOf(url)).find(Boolean),
    extensionLogs: (id, since) => extensions().logs(id, since),
    setExtensionPinned: browser.setExtensionPinned,
    clickExtensionButton: browser.clickExtensionButton,
    boosts: () => browser.profile.boosts,
    boostForHost: (host) => browser.boosts.boostForHost(host),
    saveBoost: (boost) => browser.boosts.saveBoost(boost),
    deleteBoost: (id) => browser.boosts.deleteBoost(id),
    mods: () => browser.mods.hostOf(browser.profile),
  } satisfies Partial<BrowserInterface>
}

export const browserInterface = (browser: BrowserContext): BrowserInterface => ({
  runUserAction: browser.runUserAction,
  // Takes the same path as a user's action and is counted as one from "Ui". The false makes the
  // tabs that it closes not reopenable.
  runAgentAction: (action) => browser.runUserAction(action, "Ui", false),
  takeScreenshot: (guard) => tellingCapture(browser, browser.pictures.captureFor(guard)),
  // Only starts the quitting. The caller gets no result and does not wait for it.
  requestQuit: () => void browser.runFork(browser.requestQuit),
  run: browser.run,
  state: browser.state,
  // The two filters treat unknown ids in opposite ways: a tab is shown only if it is found and not
  // private, while a download is shown unless it is listed as private. The private ids are
  // collected once for each call.
  agentState: () => {
    const hidden = browser.downloads.privateIds()
    return agentView(browser.state(), {
      tab: (id) => browser.tabs.get(id)?.profile.private === false,
      download: (id) => !hidden.has(id),
    })
  },
  agentControlOn: () => browser.agent.enabled,
  privateOnScreen: () => browser.profile.private,
  window: browser.window,
  setSitePermission: browser.setSitePermission,
  zoomSite: browser.zoomSite,
  setSiteMuted: browser.setSiteMuted,
  clearSiteData: browser.clearSiteData,
  setAgent: browser.setAgent,
  onPopup: adding(browser.popupListeners),
  // A later gate replaces the earlier one, and no remover is handed back as there is for the
  // listeners.
  onDownload: (gate) => {
    browser.admitDownload = gate
  },
  onChange: adding(browser.changeListeners),
  onStopAgents: adding(browser.stopListeners),
  ...tabsOfInterface(browser),
  ...sessionsOfInterface(browser),
})
