import { join } from "node:path"
import { documentScript } from "@ferrune/platform/document-script"

/** What gives the interface documents their globals. A bundled application has it ready-made. */
export const GLOBALS_SCRIPT = await documentScript<typeof import("./in-interface/interface-globals.ts")>(
  join(import.meta.dirname, "in-interface", "interface-globals.ts"),
)
