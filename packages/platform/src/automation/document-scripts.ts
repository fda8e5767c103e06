import { join } from "node:path"
import { documentScript } from "../document-script.ts"

/** What runs in the document of a script host. A bundled application has it ready-made. */
export const HOST_SCRIPT = await documentScript<typeof import("../in-page/automation/main.ts")>(
  join(import.meta.dirname, "../in-page/automation/main.ts"),
)
