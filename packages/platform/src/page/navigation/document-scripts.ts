import { join } from "node:path"
import { documentScript } from "../../document-script.ts"

/** For windows whose rules have expressions. A bundled application has it ready-made. */
export const EXPRESSIONS_SCRIPT = await documentScript<typeof import("../../shared/expressions.ts")>(
  join(import.meta.dirname, "../../shared/expressions.ts"),
)
