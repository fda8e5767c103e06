import { forEachEvent, type Page, type UiMessage } from "@ferrune/engine"
import { Channel, MediaReport, ShellCommand, SyncRequest } from "@ferrune/protocol"
import { Effect, Option, Schema } from "effect"
import type { Sync } from "../../features/sync/controller.ts"
import type { BrowserContext } from "../context.ts"
import { isShown } from "../tabs/shown-tabs.ts"
import { pressWindowButton } from "../window/window-buttons.ts"
import type { TabRecord } from "./records.ts"

const decodeCommand = Schema.decodeUnknownOption(ShellCommand)
const decodeSyncRequest = Schema.decodeUnknownOption(SyncRequest)
const decodeMediaReport = Schema.decodeUnknownOption(MediaReport)

/** The commands that leave the command bar, or the menu of new things, open. */
const KEEPS_PALETTE: ReadonlySet<ShellCommand["_tag"]> = new Set([
  "FinishedOverlayExit",
  "OpenModCommand",
  "BackModCommand",
  "SetModState",
])

/** The commands that name the profile that they mean. */
const ofProfile = (command: ShellCommand) =>
  command._tag === "SetModState" || command._tag === "OpenModCommand" ? command.profile : undefined

const listenerOf = (browser: BrowserContext) => (channel: Channel, handle: (message: UiMessage) => void) =>
  browser.runFork(
    forEachEvent(browser.uiHost.messages(channel), (message) => Effect.sync(() => handle(message)), channel),
  )

/** What the main interface document says on a channel. */
export const hearMainDocument = (browser: BrowserContext, channel: Channel, handle: (payload: unknown) => void): void =>
  void listenerOf(browser)(channel, ({ page, fromUiDocument, fromMainFrame, payload }) => {
    if (page === browser.ui.page && fromUiDocument && fromMainFrame) handle(payload)
  })

/** Only the open settings may ask: a request says where all pins go, and under which passphrase. */
export const listenForSync = (browser: BrowserContext, sync: Sync): void =>
  void listenerOf(browser)(Channel.sync, ({ page, fromUiDocument, fromMainFrame, payload }) => {
    const isFromOverlay = page === browser.overlayView.page && fromUiDocument && fromMainFrame
    if (!isFromOverlay || browser.overlays.shown?._tag !== "Settings" || browser.profile.private) return
    const request = Option.getOrUndefined(decodeSyncRequest(payload))
    if (request !== undefined) browser.runFork(sync(request))
  })

/** Hears the interface documents and the pages. Whoever may not speak on a channel is not answered. */
export const listenToDocuments = (browser: BrowserContext): void => {
  const littleWindowOf = (page: Page) => [...browser.razaziVavs.values()].find(({ toolbar }) => toolbar.page === page)

  const isFromUi = ({ fromUiDocument, page }: UiMessage) => fromUiDocument && browser.isUiPage(page)

  const tabOf = (page: Page): TabRecord | undefined => {
    const id = browser.tabIdOf(page)
    return id === undefined ? undefined : browser.tabs.get(id)
  }

  const on = listenerOf(browser)

  const ownDocumentOf = (page: Page) => browser.features.documents().find((document) => document.page === page)

  const maySend = (page: Page, command: ShellCommand) => {
    const own = ownDocumentOf(page)
    if (own && !own.accepts(command)) return false
    const meant = ofProfile(command)
    const owner = own?.owner ?? littleWindowOf(page)?.owner ?? browser.profile
    return meant === undefined || (meant === owner.id && !owner.private)
  }

  on(Channel.ready, (message) => {
    if (!isFromUi(message)) return
    if (message.page === browser.ui.page && browser.editingCapture !== null) {
      browser.editingCapture = null
      browser.layout()
    }
    browser.resetDocument(message.page)
  })

  on(Channel.command, (message) => {
    if (!isFromUi(message)) return
    const command = Option.getOrUndefined(decodeCommand(message.payload))
    if (command === undefined) return
    const small = littleWindowOf(message.page) ?? ownDocumentOf(message.page)
    // A small window has no frame of the system's either, and draws the same buttons.
    if (small && command._tag === "PressWindowButton") return pressWindowButton(small.window, command.button)
    if (!maySend(message.page, command)) return
    if (message.page === browser.overlayView.page && !KEEPS_PALETTE.has(command._tag)) {
      browser.overlays.closeIfShowing("Palette", "NewMenu")
    }
    browser.run(command)
  })

  on(Channel.media, ({ page, fromMainFrame, payload }) => {
    const tab = fromMainFrame ? tabOf(page) : undefined
    const report = Option.getOrUndefined(decodeMediaReport(payload))
    if (tab === undefined || report === undefined) return
    tab.media = report
    browser.publish()
  })

  on(Channel.backToTab, ({ page }) => {
    const tab = tabOf(page)
    if (tab === undefined || browser.tearingDown()) return
    browser.media.letGo(tab.id)
    if (browser.profile.activeTabId !== tab.id || !isShown(browser, tab.id)) browser.select(tab.id)
    browser.window.activate()
  })
}
