/*
 * Gives each site permission its glyph; the Record type refuses to compile if one is left out.
 */
import type { Glyph } from "@ferrune/interface/kit"
import type { SitePermission } from "@ferrune/protocol"

export const PERMISSION_GLYPHS: Readonly<Record<SitePermission, Glyph>> = {
  Camera: "video",
  Microphone: "microphone",
  Location: "location",
  Notifications: "bell",
  Apps: "share",
}
