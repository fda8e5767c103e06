import type { Glyph } from "@ferrune/interface/kit"
import type { SitePermission } from "@ferrune/protocol"

export const PERMISSION_GLYPHS: Readonly<Record<SitePermission, Glyph>> = {
  Camera: "video",
  Microphone: "microphone",
  Location: "location",
  Notifications: "bell",
  Apps: "share",
  Clipboard: "duplicate",
  Network: "globe",
  MIDI: "sliders",
  Fonts: "brush",
  Screens: "expand",
  Presence: "moon",
  Cookies: "key",
}
