import { join } from "node:path"
import { documentScript } from "@ferrune/platform/document-script"

/** What finds, floats, pauses and plays a page's media. A bundled application has it ready-made. */
export const MEDIA_SCRIPT = await documentScript<typeof import("./page-media.ts")>(
  join(import.meta.dirname, "page-media.ts"),
)
