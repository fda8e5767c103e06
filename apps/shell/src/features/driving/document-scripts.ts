import { join } from "node:path"
import { documentScript } from "@ferrune/platform/document-script"

/** What tells of a page and acts in it. A bundled application has it ready-made. */
export const DRIVING_SCRIPT = await documentScript(join(import.meta.dirname, "in-page", "main.ts"))
