import type { AddOns } from "./addons/add-ons.ts"
import type { Screens } from "./drawing/screens.ts"
import type { TillElement, TillEnvironment, TillEvent } from "./environment.ts"
import type { Markup } from "./markup/html.ts"
import type { OpenSheet, SheetKind, SheetOf } from "./records/sheets.ts"
import type { RegisterClient } from "./register/register-client.ts"
import type { Permission } from "./rules/permissions.ts"
import type { Settings } from "./settings.ts"
import type { TillState } from "./state.ts"

/** Where one part of the till shows something inside another's screen. */
type Slot = "clientChip" | "payClient" | "redemption" | "waitingTab" | "modulesDrawer"

export type Notice = "" | "success" | "error"

/** One running till: what every module is given. */
export interface Till {
  readonly environment: TillEnvironment
  readonly settings: Settings
  readonly state: TillState
  readonly register: RegisterClient
  readonly addOns: AddOns
  /** Draws whatever changed. */
  readonly render: () => void
  /** Draws one element alone; `false` when it isn't on the screen. */
  readonly redraw: (id: string, content: Markup) => boolean
  /** What another part shows here; nothing when no part does. */
  readonly slot: (name: Slot) => Markup
  readonly toast: (message: string, kind?: Notice) => void
  /** Whether the user agrees to what can't be undone. */
  readonly confirm: (question: string) => boolean
  readonly can: (permission: Permission) => boolean
  readonly newId: (prefix: string) => string
  /** Opens a sheet, or closes the open one, and draws. */
  readonly open: (sheet: OpenSheet | null) => void
  /** Leaves for another page. */
  readonly go: (address: string) => void
  /** Does what a control with this verb does. */
  readonly act: (verb: string, argument?: string) => void
  /** What stands in a field now. */
  readonly field: (id: string) => string | null
  /** Puts the focus on a field that the next drawing brings. */
  readonly focusSoon: (id: string) => void
}

/** What a control does. `argument` is what follows the first colon of its `data-act`. */
export type Verb = (till: Till, argument: string, element: TillElement, event: TillEvent) => void | Promise<void>

/**
 * What a part of the till adds to it. The tables of all modules are put together in `modules.ts`, which is the only
 * file that names them all: modules reach each other's screens through these tables, never by importing them in circles.
 */
export interface TillModule {
  readonly verbs?: Readonly<Record<string, Verb>>
  readonly sheets?: { readonly [Kind in SheetKind]?: (till: Till, sheet: SheetOf<Kind>) => Markup }
  readonly screens?: Screens
  readonly slots?: { readonly [Name in Slot]?: (till: Till) => Markup }
  /** What typing in the field of this id does. */
  readonly inputs?: Readonly<Record<string, (till: Till, field: TillElement) => void>>
  /** Members of the window's `qevPos`, for add-ons and hosts. */
  readonly api?: (till: Till) => Readonly<Record<string, unknown>>
  /** Runs once, before the first drawing: listeners, timers. */
  readonly start?: (till: Till) => void
}

/** The open sheet if it is of this kind. */
export const openSheetOf = <Kind extends SheetKind>(till: Till, kind: Kind): SheetOf<Kind> | null =>
  till.state.sheet?.kind === kind ? (till.state.sheet as SheetOf<Kind>) : null
