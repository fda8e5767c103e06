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
import type { ActionSource } from "../../core/commands/actions/handlers.ts"
import { tellingCapture } from "../../core/commands/actions/shown-page-actions.ts"
import type { Cores } from "../../core/cores.ts"
import type { PopupListener } from "../../core/profiles/extension-events.ts"
import type { Profiles } from "../../core/profiles.ts"
import type { DownloadGate } from "../../core/tabs/variables.ts"
import type { Tabs } from "../../core/tabs.ts"
import type { PictureGuard } from "../driving/guarded-picture.ts"
import type { Features } from "../features.ts"
import type { ModHost } from "../mods/mod-host.ts"
import { agentView } from "./agent-view.ts"

type Remove = () => void

type OfTabs = Pick<
  Tabs,
  | "select"
  | "setAgent"
  | "move"
  | "createGroup"
  | "addToGroup"
  | "ungroup"
  | "groupOf"
  | "setSitePermission"
  | "zoomSite"
  | "setSiteMuted"
  | "clearSiteData"
>
type OfProfiles = Pick<Profiles, "setExtensionPinned" | "clickExtensionButton">

/** What the rest of the main process may ask of the browser. Nothing here shows an agent a private profile. */
export interface BrowserInterface extends OfTabs, OfProfiles {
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
  readonly closeGroup: (id: GroupId) => void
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

export class Browser extends Context.Service<Browser, BrowserInterface>()("vesk/Browser") {}

const adding =
  <Listener>(listeners: Set<Listener>) =>
  (listener: Listener): Remove => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }

const tabsOfInterface = (browser: Cores, { permissions }: Features) => {
  const isPrivateTab = (id: TabId) => browser.tabs.get(id)?.profile.private === true
  return {
    hasGroup: (id) => browser.tabs.groups.some((group) => group.id === id && !group.tabs.some(isPrivateTab)),
    hasTab: (id) => browser.tabs.has(id) && !isPrivateTab(id),
    // Waking a private tab would tell that it is there.
    contentsOf: (id) => (isPrivateTab(id) ? undefined : browser.tabs.contentsOf(id)),
    signInOf: (id) => permissions.signIns.first(id),
    trustQuestionFor: (url) => permissions.trustQuestionFor(url),
    hasTabs: () => browser.tabs.all.size > 0,
    activeTabId: () => (browser.profiles.shown.private ? null : browser.profiles.shown.activeTabId),
    openTab: (url, activate, zone) => {
      const tab = browser.tabs.open(browser.profiles.shown, url, activate, zone)
      tab.openedByAgent = true
      return tab.id
    },
    select: browser.tabs.select,
    selectTabAt: browser.tabs.selectAt,
    selectProfileAt: browser.profiles.selectAt,
    close: (id) => browser.tabs.close(id, false),
    closeGroup: (id) => browser.tabs.closeGroup(id, false),
    move: browser.tabs.move,
    createGroup: browser.tabs.createGroup,
    addToGroup: browser.tabs.addToGroup,
    ungroup: browser.tabs.ungroup,
    groupOf: browser.tabs.groupOf,
  } satisfies Partial<BrowserInterface>
}

const sessionsOfInterface = (browser: Cores, { boosts, mods }: Features) => {
  const extensions = () => browser.profiles.shown.session.extensions
  return {
    session: () => browser.profiles.shown.session,
    sessionOf: (id) => {
      const owner = (id && browser.tabs.get(id)?.profile) ?? browser.profiles.shown
      return (owner.private ? browser.profiles.publicProfile() : owner).session
    },
    installExtension: (id) => browser.profiles.publicProfile().session.extensions.install(id),
    uninstallExtension: (id) => extensions().uninstall(id),
    extensionAt: (url) => browser.profiles.all.map(({ session }) => session.extensions.ownerOf(url)).find(Boolean),
    extensionLogs: (id, since) => extensions().logs(id, since),
    setExtensionPinned: browser.profiles.setExtensionPinned,
    clickExtensionButton: browser.profiles.clickExtensionButton,
    boosts: () => browser.profiles.shown.boosts,
    boostForHost: (host) => boosts.boostForHost(host),
    saveBoost: (boost) => boosts.saveBoost(boost),
    deleteBoost: (id) => boosts.deleteBoost(id),
    mods: () => mods.hostOf(browser.profiles.shown),
  } satisfies Partial<BrowserInterface>
}

export const browserInterface = (browser: Cores, features: Features): BrowserInterface => ({
  runUserAction: browser.commands.runUserAction,
  runAgentAction: (action) => browser.commands.runUserAction(action, "Ui", false),
  takeScreenshot: (guard) => tellingCapture(browser, features.pictures.captureFor(guard)),
  requestQuit: () => void browser.runFork(browser.commands.requestQuit),
  run: browser.commands.run,
  state: browser.window.state,
  agentState: () => {
    const hidden = features.downloads.privateIds()
    return agentView(browser.window.state(), {
      tab: (id) => browser.tabs.get(id)?.profile.private === false,
      download: (id) => !hidden.has(id),
    })
  },
  agentControlOn: () => browser.tabs.agent.enabled,
  privateOnScreen: () => browser.profiles.shown.private,
  window: browser.window.host,
  setSitePermission: browser.tabs.setSitePermission,
  zoomSite: browser.tabs.zoomSite,
  setSiteMuted: browser.tabs.setSiteMuted,
  clearSiteData: browser.tabs.clearSiteData,
  setAgent: browser.tabs.setAgent,
  onPopup: adding(browser.profiles.popupListeners),
  onDownload: (gate) => {
    browser.tabs.admitDownload = gate
  },
  onChange: adding(browser.window.changeListeners),
  onStopAgents: adding(browser.tabs.stopListeners),
  ...tabsOfInterface(browser, features),
  ...sessionsOfInterface(browser, features),
})
