/*
 * Puts together the assistant that answers the interface's tools. The operations come in groups,
 * which are spread into one table, so a later group would win if two had a name in common. The
 * groups that work on a shown page share one onPage, built from the browser and the workspace. The
 * console's stop function leaves beside the assistant's own members.
 */
import { join } from "node:path"
import { type AgencyReply, makerAddresses } from "@ferrune/protocol"
import type { Cores } from "../../core/cores.ts"
import { localDeskOf } from "../local-desk/in-browser.ts"
import type { OfflinePages } from "../offline-pages/offline-pages.ts"
import type { TitledWindows } from "../titled-windows/titled-windows.ts"
import { serviceFetchOf } from "../workspace/in-browser.ts"
import { makeAssistant } from "./assistant.ts"
import { captureOperations, type Share } from "./capture-operations.ts"
import { shareCapture } from "./capture-sharing.ts"
import { makeConsoleOperation } from "./console-operation.ts"
import { deskOperations } from "./desk-operations.ts"
import { pageOperations } from "./page-operations.ts"
import { serviceOperations } from "./service-operations.ts"
import { settingsOperations } from "./settings-operations.ts"
import { onShownPage } from "./shown-page.ts"
import { tabOperations } from "./tab-operations.ts"

export type Around = Pick<
  Cores,
  | "commands"
  | "desktop"
  | "downloads"
  | "engine"
  | "now"
  | "overlays"
  | "profiles"
  | "runFork"
  | "storage"
  | "tabs"
  | "uiHost"
  | "userData"
  | "window"
  | "windows"
>

const sharingOf = ({ desktop, window }: Pick<Cores, "desktop" | "window">): Share | undefined => {
  // URL.parse gives null for an address that can't be read instead of throwing, so the host is
  // then undefined and the capture operations get no way to share.
  const host = URL.parse(makerAddresses.share)?.host
  if (host === undefined) return undefined
  const tool = join(desktop.path("home"), ".local", "bin", "ferrune-shot")
  return (png) => shareCapture({ tool, host, ask: window.ask }, png)
}

/** Answers the workspace tools of the interface. */
export const makeTools = (
  browser: Around,
  workspace: () => string,
  offlinePages: OfflinePages,
  windows: TitledWindows,
  reply: (reply: AgencyReply) => void,
) => {
  const onPage = onShownPage(browser, workspace)
  // Made ahead of the table, because only the operation belongs in there, while its stop function
  // goes to whoever calls makeTools.
  const { Console, stop: stopConsole } = makeConsoleOperation(browser, onPage)
  const assistant = makeAssistant({
    // A function rather than a value: the profile on show can change while the assistant lives on.
    shownProfile: () => browser.profiles.shown,
    workspace,
    tearingDown: browser.window.tearingDown,
    editingCapture: () => browser.tabs.editingCapture,
    stopEditing: () => browser.tabs.editCapture(null),
    operations: {
      ...serviceOperations({ fetch: serviceFetchOf(browser), shownProfile: () => browser.profiles.shown, onPage }),
      ...settingsOperations(browser),
      ...tabOperations(browser, onPage),
      ...pageOperations(browser, onPage),
      ...captureOperations(browser, onPage, sharingOf(browser)),
      ...deskOperations({ ...offlinePages, ...localDeskOf(browser, windows) }),
      Console,
    },
    reply,
    runFork: browser.runFork,
  })
  return { ...assistant, stopConsole }
}
