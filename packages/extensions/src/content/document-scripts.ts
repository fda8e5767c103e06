import { join } from "node:path"
import { documentScript } from "@ferrune/platform/document-script"

const textOf = <Exports>(name: string) =>
  documentScript<Exports>(join(import.meta.dirname, "../in-page/web/early", name))

/** What runs content scripts where they are meant, and gives pages a way to extensions. A bundled application has both ready-made. */
export const EARLY_SCRIPT = await textOf<typeof import("../in-page/web/early/main.ts")>("main.ts")
export const MESSAGING_SCRIPT =
  await textOf<typeof import("../in-page/web/early/offer-messaging.ts")>("offer-messaging.ts")
