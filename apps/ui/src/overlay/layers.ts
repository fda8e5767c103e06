import { ArcImport } from "./arc-import/index.ts"
import { Archive } from "./archive/index.ts"
import { ChromiumImport } from "./chromium-import/index.ts"
import { Downloads } from "./downloads/index.ts"
import { Feedback } from "./feedback/index.ts"
import { FindBar } from "./find-bar/index.ts"
import type { Layer } from "./layer/index.ts"
import { Menu } from "./menu/index.ts"
import { NewMenu } from "./new-menu/index.ts"
import { Palette } from "./palette/index.ts"
import { Peek } from "./peek/index.ts"
import { ProfileEditor } from "./profile-editor/index.ts"
import { PermissionPrompt, SignIn } from "./prompts/index.ts"
import { Settings } from "./settings/index.ts"
import { Shortcuts } from "./shortcuts/index.ts"
import { SiteControls } from "./site-controls/index.ts"
import { SplitDrop } from "./split-drop/index.ts"
import { ThemeEditor } from "./theme-editor/index.ts"
import { Toast } from "./toast/index.ts"

/** From bottom to top. */
export const layers: ReadonlyArray<Layer> = [
  Palette,
  SiteControls,
  ThemeEditor,
  ProfileEditor,
  NewMenu,
  Archive,
  Shortcuts,
  ArcImport,
  ChromiumImport,
  Feedback,
  Settings,
  Downloads,
  FindBar,
  Peek,
  PermissionPrompt,
  SignIn,
  Menu,
  SplitDrop,
  Toast,
]
