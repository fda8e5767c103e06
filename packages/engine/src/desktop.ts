import type { DefaultBrowserRoute, Scheme } from "@ferrune/protocol"
import { Context, type Effect, type Stream } from "effect"
import type { DesktopFailed } from "./errors.ts"
import type { HostWindow } from "./window.ts"

/** What is done to the text that has the keyboard. */
export type EditRole = "Undo" | "Redo" | "Cut" | "Copy" | "Paste" | "Delete" | "SelectAll"

export interface Shortcut {
  /** Written as in menus: "CmdOrCtrl+Shift+T". */
  readonly accelerator: string
  readonly run: () => void
}

export type MenuItem =
  | {
      readonly _tag: "Action"
      readonly label: string
      readonly run: () => void
      readonly enabled?: boolean | undefined
      /** When present the item is a check item shown in that state. */
      readonly checked?: boolean | undefined
      readonly icon?: Uint8Array | undefined
      /** The keyboard shortcut that does the same. */
      readonly accelerator?: string | undefined
    }
  | { readonly _tag: "Header"; readonly label: string }
  | {
      readonly _tag: "Submenu"
      readonly label: string
      readonly items: ReadonlyArray<MenuItem>
      readonly enabled?: boolean | undefined
      readonly icon?: Uint8Array | undefined
    }
  | { readonly _tag: "Edit"; readonly role: EditRole }
  | { readonly _tag: "Separator" }

export type BoxKind = "Info" | "Warning" | "Question"

export interface MessageBox {
  readonly kind: BoxKind
  readonly message: string
  readonly detail?: string | undefined
  /** One "OK" when absent. */
  readonly buttons?: ReadonlyArray<string> | undefined
  /** The index that Return presses. */
  readonly defaultButton?: number | undefined
  /** The index that Escape, closing, or a box that can't be shown answers. */
  readonly cancelButton?: number | undefined
  /** Runs once the user can see it: it may have to wait for others. */
  readonly onShown?: (() => void) | undefined
}

export interface BoxAnswer {
  readonly button: number
  readonly checked: boolean
}

export interface FilePicker {
  readonly title: string
  readonly message: string
  readonly button: string
  readonly filter: { readonly name: string; readonly extensions: ReadonlyArray<string> }
}

export interface Choice {
  readonly id: string
  readonly label: string
}

export interface ChoiceSection {
  readonly title: string
  readonly choices: ReadonlyArray<Choice>
}

export interface SystemMemory {
  readonly total: number
  /** Unknown on some systems. */
  readonly available?: number | undefined
}

/** The main process's only door to the native desktop. */
export class Desktop extends Context.Service<
  Desktop,
  {
    readonly memory?: () => SystemMemory
    /** The working set in bytes of each of the application's processes. */
    readonly processMemory?: () => ReadonlyMap<number, number>
    /** Grows with whatever is drawn in any window, and never equals itself where that can't be told. */
    readonly drawn?: Effect.Effect<number>
    readonly popup: (items: ReadonlyArray<MenuItem>, window?: HostWindow, x?: number, y?: number) => void
    /** The application menu, or the submenu of its top-level item with that label; nothing when there is none. */
    readonly popupAppMenu: (label: string | null, window: HostWindow, x: number, y: number) => void
    /** It is made each time that it opens, and so is never out of date. */
    readonly setAppMenu: (make: () => ReadonlyArray<MenuItem>) => void
    /** They work whichever view has the keyboard. Of two with the same keys the first one runs. */
    readonly setShortcuts: (shortcuts: ReadonlyArray<Shortcut>) => void
    readonly choose: (window: HostWindow, sections: ReadonlyArray<ChoiceSection>) => Effect.Effect<string | undefined>
    readonly ask: (window: HostWindow, box: MessageBox) => Effect.Effect<number>
    readonly askWithCheckbox: (window: HostWindow, box: MessageBox, checkbox: string) => Effect.Effect<BoxAnswer>
    /** The box that comes before everything else in the window; the caller waits for its answer. */
    readonly askNow: (window: HostWindow, box: MessageBox, signal?: AbortSignal) => Promise<number>
    readonly pickFile: (window: HostWindow, picker: FilePicker) => Effect.Effect<string | undefined>
    /** Where a new file is to go; nothing when the user cancels. Fails where the desktop can't ask. */
    readonly chooseNewFile: (
      title: string,
      path: string,
      filter: FilePicker["filter"],
    ) => Effect.Effect<string | undefined, DesktopFailed>
    readonly share: (window: HostWindow, url: string, x: number, y: number) => void
    /** Whether the text is in the clipboard now. */
    readonly writeText: (text: string) => Promise<boolean>
    readonly writePng: (png: Uint8Array) => Effect.Effect<void, DesktopFailed>
    readonly openPath: (path: string) => void
    /** Hands an address to the application that the system has for its scheme. */
    readonly openOutside: (url: string) => void
    readonly reveal: (path: string) => void
    readonly trash: (path: string) => Effect.Effect<void, DesktopFailed>
    readonly downloadFinished: (path: string) => void
    readonly setDockIcon: (path: string) => boolean
    readonly thumbnail: (path: string, size: number) => Effect.Effect<Uint8Array | undefined>
    /** Decoded and resized to a square: four bytes per pixel in blue, green, red, alpha order. */
    readonly pixels: (image: Uint8Array, size: number) => Effect.Effect<Uint8Array | undefined>
    readonly path: (folder: "userData" | "downloads" | "logs" | "home" | "temp") => string
    readonly hasDisplay: boolean
    readonly isPackaged: boolean
    readonly version: string
    readonly resourcesPath: string
    readonly appearance: () => Scheme
    readonly prefersReducedMotion: () => boolean
    readonly appearanceChanges: Stream.Stream<void>
    readonly resigned: Stream.Stream<void>
    readonly guardQuit: (guard: () => boolean) => void
    readonly beforeQuit: (listener: () => void) => void
    readonly willQuit: (listener: () => void) => void
    readonly holdQuit: (work: Effect.Effect<unknown>) => void
    readonly quit: () => void
    readonly isDefaultBrowser: Effect.Effect<boolean>
    readonly makeDefaultBrowser: Effect.Effect<void>
    readonly defaultBrowserRoute: DefaultBrowserRoute
  }
>()("vesk/Desktop") {}
