import { join } from "node:path"
import { documentScript } from "@ferrune/platform/document-script"

/** What reads a page for the assistant. A bundled application has it ready-made. */
export const INSPECTION_SCRIPT = await documentScript<typeof import("./in-page/main.ts")>(
  join(import.meta.dirname, "in-page", "main.ts"),
)
