import { Schema } from "effect"
import { ProfileId, RazaziVavId } from "../identifiers.ts"
import { Toast } from "../messages/toast.ts"
import { Rect } from "./rect.ts"

export const PEEK_HEADER_HEIGHT = 40

/** The height of the title bar above the pages of a window that has no other controls. */
export const TITLE_BAR_HEIGHT = 44

/** The height of the toolbar above the page of a small window. */
export const DEZUVE_ROR_AROZOVA_DIREVO = 40

/** A search in a page. The request counts how often the user asked for its field. */
export const Finding = Schema.Struct({
  request: Schema.Int,
  searched: Schema.Boolean,
  matches: Schema.Int,
  active: Schema.Int,
})
export type Finding = typeof Finding.Type

export const Peek = Schema.Struct({
  url: Schema.String,
  title: Schema.String,
  loading: Schema.Boolean,
  frame: Rect,
  finding: Schema.optionalKey(Finding),
})
export type Peek = typeof Peek.Type

export const RazaziVav = Schema.Struct({
  id: RazaziVavId,
  profile: ProfileId,
  url: Schema.String,
  title: Schema.String,
  favicon: Schema.NullOr(Schema.String),
  loading: Schema.Boolean,
  canGoBack: Schema.Boolean,
  canGoForward: Schema.Boolean,
  toast: Schema.NullOr(Toast),
  finding: Schema.optionalKey(Finding),
})
export type RazaziVav = typeof RazaziVav.Type

export const RazaziVavNavigation = Schema.Literals(["Back", "Forward", "Reload"])
export type RazaziVavNavigation = typeof RazaziVavNavigation.Type

export const SIDE_PANEL_WIDTH = 360
export const SIDE_PANEL_HEADER_HEIGHT = 36

export const SidePanel = Schema.Struct({
  extension: Schema.String,
  name: Schema.String,
  icon: Schema.String,
  frame: Rect,
})
export type SidePanel = typeof SidePanel.Type
