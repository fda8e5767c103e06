import { join } from "node:path"
import { documentScript } from "@ferrune/platform/document-script"

const textOf = <Exports>(name: string) => documentScript<Exports>(join(import.meta.dirname, "in-page", name))

/** What has pages ask for security keys, in either engine. A bundled application has both ready-made. */
export const CHROMIUM_KEYS_SCRIPT = await textOf<typeof import("./in-page/in-chromium.ts")>("in-chromium.ts")
export const WEBKIT_KEYS_SCRIPT = await textOf("in-webkit.ts")
