/*
 * Describes a menu as data: entries that can nest through submenus, the open menu that holds them
 * with its position, and the names of the application's menus.
 */
import { Schema } from "effect"
import { MenuId } from "../identifiers.ts"

const Action = Schema.TaggedStruct("Action", {
  id: Schema.Int,
  label: Schema.String,
  enabled: Schema.Boolean,
  checked: Schema.NullOr(Schema.Boolean),
})
const Header = Schema.TaggedStruct("Header", { label: Schema.String })
const Separator = Schema.TaggedStruct("Separator", {})

/**
 * Written out by hand because the type contains itself, which TypeScript can't infer from the
 * schema's own initializer. Keep both in step.
 */
export type MenuEntry =
  | typeof Action.Type
  | typeof Header.Type
  | {
      readonly _tag: "Submenu"
      readonly label: string
      readonly enabled: boolean
      readonly items: ReadonlyArray<MenuEntry>
    }
  | typeof Separator.Type
/**
 * `suspend` puts off reading `MenuEntry` until a submenu is checked. Read directly, the constant
 * would be used before it has its value.
 */
export const MenuEntry = Schema.Union([
  Action,
  Header,
  Schema.TaggedStruct("Submenu", {
    label: Schema.String,
    enabled: Schema.Boolean,
    items: Schema.Array(Schema.suspend((): Schema.Codec<MenuEntry> => MenuEntry)),
  }),
  Separator,
])

/**
 * The coordinates may be fractions here, unlike the whole numbers that commands send.
 */
export const OpenMenu = Schema.Struct({
  id: MenuId,
  label: Schema.String,
  x: Schema.Finite,
  y: Schema.Finite,
  viewport: Schema.Struct({ width: Schema.Finite, height: Schema.Finite }),
  items: Schema.Array(MenuEntry),
})
export type OpenMenu = typeof OpenMenu.Type

export const AppMenu = Schema.Literals([
  "File",
  "Edit",
  "View",
  "Profiles",
  "Tabs",
  "Archive",
  "Extensions",
  "Window",
  "Help",
])
export type AppMenu = typeof AppMenu.Type
export const APP_MENUS = AppMenu.literals
