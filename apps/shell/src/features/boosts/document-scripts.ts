import { join } from "node:path"
import { documentScript } from "@ferrune/platform/document-script"

const textOf = <Exports>(name: string) => documentScript<Exports>(join(import.meta.dirname, "in-page", name))

/** What boosts do in pages, besides their styles. A bundled application has all of it ready-made. */
export const PICKER_SCRIPT = await textOf<typeof import("./in-page/element-picker.ts")>("element-picker.ts")
export const GROUND_SCRIPT = await textOf<typeof import("./in-page/ground.ts")>("ground.ts")
export const REMOVED_DIALOGS_SCRIPT = await textOf("removed-dialogs.ts")
