import { join } from "node:path"
import { documentScript } from "@ferrune/platform/document-script"

/** What the store's own pages find in `chrome`. A bundled application has it ready-made. */
export const STORE_SCRIPT = await documentScript<typeof import("./in-page/store-page.ts")>(
  join(import.meta.dirname, "in-page", "store-page.ts"),
)
