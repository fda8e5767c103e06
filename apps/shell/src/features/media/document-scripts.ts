import { join } from "node:path"
import { documentScript } from "@ferrune/platform/document-script"

/** What finds, floats, pauses and plays a page's media. A bundled application has it ready-made. */
export const MEDIA_SCRIPT = await documentScript<typeof import("./in-page/page-media.ts")>(
  join(import.meta.dirname, "in-page", "page-media.ts"),
)
