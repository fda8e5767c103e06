import type { SitePermission } from "@ferrune/protocol"
import type { Glyph } from "../kit/index.ts"

export const PERMISSION_GLYPHS: Readonly<Record<SitePermission, Glyph>> = {
  Camera: "video",
  Microphone: "microphone",
  Location: "location",
  Notifications: "bell",
  Apps: "share",
}
