import { join } from "node:path"
import { documentScript } from "@ferrune/platform/document-script"

/** What gives a page the user's styles. A bundled application has it ready-made. */
export const STYLE_SCRIPT = await documentScript<typeof import("./in-page/style.ts")>(
  join(import.meta.dirname, "in-page", "style.ts"),
)
