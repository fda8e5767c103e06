import { forEachEvent, type Page, type UiMessage } from "@ferrune/engine"
import { Channel, MediaReport, ShellCommand } from "@ferrune/protocol"
import { Effect, Option, Schema } from "effect"
import type { Cores } from "../cores.ts"
import { pressWindowButton } from "../window/window-buttons.ts"
import type { TabRecord } from "./records.ts"

const decodeCommand = Schema.decodeUnknownOption(ShellCommand)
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

export const listenerOf =
  (browser: Pick<Cores, "runFork" | "uiHost">) => (channel: Channel, handle: (message: UiMessage) => void) =>
    browser.runFork(
      forEachEvent(browser.uiHost.messages(channel), (message) => Effect.sync(() => handle(message)), channel),
    )

/** What the main interface document says on a channel. */
export const hearMainDocument = (
  browser: Pick<Cores, "runFork" | "uiHost" | "window">,
  channel: Channel,
  handle: (payload: unknown) => void,
): void =>
  void listenerOf(browser)(channel, ({ page, fromUiDocument, fromMainFrame, payload }) => {
    if (page === browser.window.ui.page && fromUiDocument && fromMainFrame) handle(payload)
  })

/** Hears the interface documents and the pages. A document that may not speak on a channel is not answered. */
export const listenToDocuments = (browser: Cores): void => {
  const littleWindowOf = (page: Page) =>
    [...browser.window.littleWindows.values()].find(({ toolbar }) => toolbar.page === page)

  const isFromUi = ({ fromUiDocument, page }: UiMessage) => fromUiDocument && browser.window.isUiPage(page)

  const tabOf = (page: Page): TabRecord | undefined => {
    const id = browser.tabs.idOf(page)
    return id === undefined ? undefined : browser.tabs.get(id)
  }

  const on = listenerOf(browser)

  const ownDocumentOf = (page: Page) => browser.features.documents().find((document) => document.page === page)

  const maySend = (page: Page, command: ShellCommand) => {
    const own = ownDocumentOf(page)
    if (own && !own.accepts(command)) return false
    const meant = ofProfile(command)
    const owner = own?.owner ?? littleWindowOf(page)?.owner ?? browser.profiles.shown
    return meant === undefined || (meant === owner.id && !owner.private)
  }

  on(Channel.ready, (message) => {
    if (!isFromUi(message)) return
    if (message.page === browser.window.ui.page && browser.tabs.editingCapture !== null) browser.tabs.editCapture(null)
    browser.window.resetDocument(message.page)
  })

  on(Channel.command, (message) => {
    if (!isFromUi(message)) return
    const command = Option.getOrUndefined(decodeCommand(message.payload))
    if (command === undefined) return
    const little = littleWindowOf(message.page)
    const small = little ?? ownDocumentOf(message.page)
    // A small window has no frame of the system's either, and draws the same buttons.
    if (small && command._tag === "PressWindowButton") return pressWindowButton(small.window, command.button)
    // It finds in its own page, and the overlay of the main window is not its to close.
    if (little && command._tag === "FindInPage") {
      return browser.window.findInOwnPage(little, command.text, command.forward)
    }
    if (little && command._tag === "CloseOverlay") return browser.window.closeOwnFind(little)
    if (!maySend(message.page, command)) return
    if (message.page === browser.window.overlayView.page && !KEEPS_PALETTE.has(command._tag)) {
      browser.overlays.closeIfShowing("Palette", "NewMenu")
    }
    browser.commands.run(command)
  })

  on(Channel.media, ({ page, fromMainFrame, payload }) => {
    const tab = fromMainFrame ? tabOf(page) : undefined
    const report = Option.getOrUndefined(decodeMediaReport(payload))
    if (tab === undefined || report === undefined) return
    tab.media = report
    browser.window.publish()
  })

  on(Channel.backToTab, ({ page }) => {
    const tab = tabOf(page)
    if (tab === undefined || browser.window.tearingDown()) return
    browser.media.letGo(tab.id)
    if (browser.profiles.shown.activeTabId !== tab.id || !browser.tabs.isShown(tab.id)) browser.tabs.select(tab.id)
    browser.window.host.activate()
  })
}
