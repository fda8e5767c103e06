import { join } from "node:path"
import { documentScript } from "../document-script.ts"

/** What runs first in the interface documents. A bundled application has it ready-made. */
export const INTERFACE_SCRIPT = await documentScript(join(import.meta.dirname, "document", "main.ts"))
