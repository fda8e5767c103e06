import type { Page } from "@ferrune/engine"
import {
  type ActionId,
  type Boost,
  type BoostId,
  clearedToday,
  type GroupId,
  type TabId,
  type TabZone,
} from "@ferrune/protocol"
import { Context } from "effect"
import { tellingCapture } from "../../core/commands/actions/shown-page-actions.ts"
import type { Cores } from "../../core/cores.ts"
import type { PictureGuard } from "../driving/guarded-picture.ts"
import type { Features, Services } from "../features.ts"
import { agentView } from "./agent-view.ts"

type Around = Pick<Cores, "commands" | "overlays" | "profiles" | "runFork" | "tabs" | "window">
type Others = Pick<Services, "permissions" | "pictures"> & Pick<Features, "boosts" | "downloads" | "mods">

const adding =
  <Listener>(listeners: Set<Listener>) =>
  (listener: Listener): (() => void) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }

/** What ends the page of the shown tab, or of the preview over it. */
const LEAVING: ReadonlySet<ActionId> = new Set([
  "CloseTab",
  "Reload",
  "ReloadWithoutCache",
  "ClearCacheAndReload",
  "GoBack",
  "GoForward",
])

/** The tabs whose pages an action would end. */
const endedBy = ({ profiles, tabs }: Around, action: ActionId): ReadonlyArray<TabId> => {
  const { order, splits, activeTabId } = profiles.shown
  if (LEAVING.has(action)) return activeTabId === null ? [] : [activeTabId]
  if (action === "ClearToday") return clearedToday(order, splits, activeTabId).map(({ id }) => id)
  if (action === "ClosePrivateProfile") return profiles.privateProfile()?.order.map(({ id }) => id) ?? []
  return action === "RestartToUpdate" ? [...tabs.all.keys()] : []
}

/** Any other tab or overlay closes the preview, and with it what the user typed there: it becomes a tab before. */
const keepPreview = ({ window }: Around) => {
  if (window.peek?.view.page.hasUsersText?.()) window.peekToTab()
}

const tabsFor = (browser: Around, { permissions }: Others) => {
  const { tabs, profiles, window } = browser
  const keepBefore = (ends: ReadonlyArray<TabId>) => {
    const { activeTabId } = profiles.shown
    if (ends.some((id) => id === activeTabId || id === window.peek?.opener)) keepPreview(browser)
  }
  const isPrivateTab = (id: TabId) => tabs.get(id)?.profile.private === true
  return {
    /** Also of one without tabs, which no state shows. */
    hasGroup: (id: GroupId) => tabs.groups.some((group) => group.id === id && !group.tabs.some(isPrivateTab)),
    /** Also of a sleeping tab, which stays asleep. Agents know no private ones. */
    hasTab: (id: TabId) => tabs.has(id) && !isPrivateTab(id),
    wakePage: (id: TabId): Page | undefined => {
      // Waking a private tab would tell that it is there.
      if (isPrivateTab(id)) return undefined
      const isAsleep = tabs.get(id)?.view === null
      const page = tabs.wakePage(id)
      if (isAsleep) page?.noteProgram?.()
      return page
    },
    /** The name and password that the tab's site waits for. */
    signInOf: (id: TabId) => permissions.signIns.first(id),
    /** The question whether to trust the certificate of that address. */
    trustQuestionFor: (url: string) => permissions.trustQuestionFor(url),
    hasTabs: () => tabs.all.size > 0,
    /** The page that opened this one's tab. */
    openerOf: (page: Page): Page | undefined => {
      const tab = tabs.all.values().find(({ view }) => view?.page === page)
      return tab?.opener && tabs.pageOf(tab.opener)
    },
    /** Where the tab was that would be opened again. */
    closedUrl: () => profiles.shown.closed.at(-1)?.url ?? "",
    activePage: () => (profiles.shown.private ? undefined : tabs.activePage()),
    activeTabId: () => (profiles.shown.private ? null : profiles.shown.activeTabId),
    openTab: (url: string, activate: boolean, zone: TabZone) => {
      if (activate) keepPreview(browser)
      const { id, view } = tabs.open(profiles.shown, url, activate, zone)
      view?.page.noteProgram?.()
      return id
    },
    select: (id: TabId) => {
      keepPreview(browser)
      tabs.select(id)
    },
    selectTabAt: tabs.selectAt,
    selectProfileAt: profiles.selectAt,
    heldByUser: tabs.heldByUser,
    close: (id: TabId) => {
      keepBefore([id])
      tabs.close(id, false)
    },
    closeGroup: (id: GroupId) => {
      keepBefore(tabs.groups.find((group) => group.id === id)?.tabs ?? [])
      tabs.closeGroup(id, false)
    },
    move: tabs.move,
    createGroup: tabs.createGroup,
    addToGroup: tabs.addToGroup,
    ungroup: tabs.ungroup,
    groupOf: tabs.groupOf,
    setSitePermission: tabs.setSitePermission,
    zoomSite: tabs.zoomSite,
    setSiteMuted: tabs.setSiteMuted,
    clearSiteData: tabs.clearSiteData,
    setAgent: tabs.setAgent,
    onStopAgents: adding(tabs.stopListeners),
  }
}

const profilesFor = ({ tabs, profiles }: Around, { boosts, mods }: Others) => {
  const extensions = () => profiles.shown.session.extensions
  return {
    session: () => profiles.shown.session,
    sessionOf: (id?: TabId) => {
      const owner = (id && tabs.get(id)?.profile) ?? profiles.shown
      return (owner.private ? profiles.publicProfile() : owner).session
    },
    installExtension: (id: string) => profiles.publicProfile().session.extensions.install(id),
    uninstallExtension: (id: string) => extensions().uninstall(id),
    /** Whose page or file has that address, in any profile. */
    extensionAt: (url: string) => profiles.all.map(({ session }) => session.extensions.ownerOf(url)).find(Boolean),
    extensionLogs: (id: string, since: number) => extensions().logs(id, since),
    setExtensionPinned: profiles.setExtensionPinned,
    clickExtensionButton: profiles.clickExtensionButton,
    onPopup: adding(profiles.popupListeners),
    boosts: () => profiles.shown.boosts,
    /** The boost of exactly this host, or a new one that is not saved yet. */
    boostForHost: (host: string) => boosts.boostForHost(host),
    saveBoost: (boost: Boost) => boosts.saveBoost(boost),
    deleteBoost: (id: BoostId) => boosts.deleteBoost(id),
    /** The shown profile's; a private one has none. */
    mods: () => mods.hostOf(profiles.shown),
  }
}

/** What agents may ask of the browser. Nothing here shows them a private profile. */
export const browserInterface = (browser: Around, others: Others) => ({
  runUserAction: browser.commands.runUserAction,
  /** What has text or changes of the user's that the action would end: a tab, or something else by its name. */
  heldFrom: async (action: ActionId): Promise<{ readonly tab: TabId } | { readonly name: string } | undefined> => {
    const little = browser.window.focusedLittleWindow()
    if (LEAVING.has(action) && little?.view.page.hasUsersText?.()) return { name: "The little window" }
    keepPreview(browser)
    const [tab] = await browser.tabs.heldByUser(endedBy(browser, action))
    if (tab === undefined) return undefined
    return browser.tabs.get(tab)?.profile.private ? { name: "The Private profile" } : { tab }
  },
  runAgentAction: (action: ActionId) => browser.commands.runUserAction(action, "Ui", false),
  /** As the action of that name does, once the guard lets the picture through. */
  takeScreenshot: (guard: PictureGuard) => tellingCapture(browser, others.pictures.captureFor(guard)),
  requestQuit: () => void browser.runFork(browser.commands.requestQuit),
  run: browser.commands.run,
  state: browser.window.state,
  agentState: () => {
    const hidden = others.downloads.privateIds()
    return agentView(browser.window.state(), {
      tab: (id) => browser.tabs.get(id)?.profile.private === false,
      download: (id) => !hidden.has(id),
    })
  },
  agentControlOn: () => browser.tabs.agent.enabled,
  privateOnScreen: () => browser.profiles.shown.private,
  window: browser.window.host,
  onDownload: others.downloads.guardAgents,
  onChange: adding(browser.window.changeListeners),
  ...tabsFor(browser, others),
  ...profilesFor(browser, others),
})

export type BrowserInterface = ReturnType<typeof browserInterface>

export class Browser extends Context.Service<Browser, BrowserInterface>()("vesk/Browser") {}
