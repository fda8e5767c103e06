import type { Effect, Stream } from "effect"
import type { MenuItem } from "./desktop.ts"
import type { ExtensionInstallFailed, ScriptFailed } from "./errors.ts"
import type { Bounds } from "./geometry.ts"
import type { Page } from "./page.ts"
import type { ContextMenuRequest } from "./page-event.ts"
import type { HostWindow } from "./window.ts"

export interface InstalledExtension {
  readonly id: string
  readonly name: string
  readonly version: string
  /** What its pages' addresses begin with. */
  readonly origin: string
}

export interface ExtensionProvider {
  readonly id: string
  readonly setupPage: string
  readonly helpUrl: string
}

export interface ExtensionAction {
  readonly id: string
  /** A right click, which opens the action's menu. */
  readonly menu: boolean
  readonly alignment: "bottom right" | "bottom left"
  /** The toolbar button in the interface document. */
  readonly anchor: Bounds
}

export interface ActionPopup {
  readonly extension: string
  readonly page: Page
  /** Keeps the popup open when it loses focus. */
  readonly hold: () => void
  readonly close: () => void
  readonly isOpen: () => boolean
}

export type SidePanelRequest =
  | { readonly _tag: "Open"; readonly extension: string; readonly url: string }
  | { readonly _tag: "Close"; readonly extension: string }
  | { readonly _tag: "Toggle"; readonly extension: string; readonly url: string }
  | { readonly _tag: "Navigate"; readonly extension: string; readonly url: string }

export interface ExtensionLog {
  readonly sequence: number
  readonly level: "debug" | "info" | "warning" | "error"
  readonly message: string
  /** Where it ran: in the extension's service worker, in its own pages, or in pages of the web. */
  readonly context: "worker" | "page" | "content-script"
  /** The address of the script that logged, and its line there. */
  readonly source: string
  readonly line: number
  /** Milliseconds since 1970. */
  readonly time: number
}

export interface SessionExtensions {
  readonly provider: (name: string) => ExtensionProvider | undefined
  readonly activate: (uiPage: Page, action: ExtensionAction) => Effect.Effect<void, ScriptFailed>
  readonly list: () => ReadonlyArray<InstalledExtension>
  readonly has: (id: string) => boolean
  /** Whose page or file has that address, also where a web page holds it in a frame. */
  readonly ownerOf: (url: string) => string | undefined
  readonly icon: (id: string, size: number) => Uint8Array | undefined
  /** True when installed or already there, false when the user declined. */
  readonly install: (id: string, options?: { readonly ask: boolean }) => Effect.Effect<boolean, ExtensionInstallFailed>
  readonly uninstall: (id: string) => void
  readonly changes: Stream.Stream<void>
  readonly tabAdded: (page: Page, window: HostWindow) => void
  readonly tabSelected: (page: Page) => void
  readonly tabRemoved: (page: Page) => void
  readonly popups: Stream.Stream<ActionPopup>
  readonly sidePanels: Stream.Stream<SidePanelRequest>
  readonly menuItems: (page: Page, request: ContextMenuRequest) => ReadonlyArray<MenuItem>
  readonly logs: (id: string, after: number) => ReadonlyArray<ExtensionLog>
}
