import { join } from "node:path"
import { documentScript } from "../document-script.ts"

const textOf = <Exports>(name: string) => documentScript<Exports>(join(import.meta.dirname, "../in-interface", name))

/** What runs first in the interface documents. A bundled application has both of these ready-made. */
export const INTERFACE_SCRIPT = await textOf("main.ts")
/** What runs first in documents that aren't ours, but lie in our windows. */
export const FOREIGN_SCRIPT = await textOf("foreign-document.ts")
/** In their own world. */
export const NARROWED_SCRIPT = await textOf("narrowed-document.ts")
/** Only for what is dragged out of one. */
export const CARRIER_SCRIPT = await textOf<typeof import("../in-interface/file-carrier.ts")>("file-carrier.ts")
/** In a document that nobody sees, in a process of its own. */
export const DRAWING_SCRIPT = await textOf<typeof import("../in-interface/drawn-picture.ts")>("drawn-picture.ts")
