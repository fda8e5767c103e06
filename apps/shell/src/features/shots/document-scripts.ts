import { join } from "node:path"
import { documentScript } from "@ferrune/platform/document-script"

/** What is asked of pictured pages. A bundled application has it ready-made. */
export const PICTURED_SCRIPT = await documentScript<typeof import("./in-page/main.ts")>(
  join(import.meta.dirname, "in-page", "main.ts"),
)
