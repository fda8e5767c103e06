import { Schema } from "effect"
import { ProfileId, TabId } from "../identifiers.ts"
import { SettingsSection } from "../settings/settings-page.ts"
import { Rect } from "../window/rect.ts"
import { Finding } from "../window/window.ts"
import { PaletteMode } from "./palette-mode.ts"

/** What covers the window; one at a time. */
export const Overlay = Schema.TaggedUnion({
  Palette: { mode: PaletteMode, mod: Schema.optionalKey(Schema.Struct({ id: Schema.String, command: Schema.String })) },
  SiteControls: { anchor: Rect },
  ThemeEditor: {},
  EditProfile: { id: ProfileId, anchor: Rect },
  NewMenu: { anchor: Rect },
  Menu: {},
  ArcImport: {},
  ChromiumImport: {},
  Downloads: { anchor: Schema.NullOr(Rect), expanded: Schema.Boolean },
  Archive: {},
  Shortcuts: {},
  Feedback: { sending: Schema.Boolean, failed: Schema.Boolean },
  Settings: { section: Schema.NullOr(SettingsSection) },
  Find: Finding.fields,
  Intro: { onboarding: Schema.Boolean },
  Peek: {},
  PermissionPrompt: {},
  SignIn: {},
  SplitDrop: { tab: TabId },
})
export type Overlay = typeof Overlay.Type
