import { join } from "node:path"
import { documentScript } from "../../document-script.ts"

const textOf = <Exports>(name: string) =>
  documentScript<Exports>(join(import.meta.dirname, "../../in-page/driver", name))

/** In every document of every frame. A bundled application has all of these ready-made. */
export const DRIVER_SCRIPT = await textOf("main.ts")
/** In every document of the page of an extension that a tab shows. */
export const COVER_SCRIPT = await textOf("covering.ts")
/** What few documents need comes when they need it. */
export const MARKS_SCRIPT = await textOf("find/mark-matches.ts")
export const PDF_MARKS_SCRIPT = await textOf("find/pdf-marks.ts")
export const PDF_LINKS_SCRIPT = await textOf<typeof import("../../in-page/driver/pdf-links.ts")>("pdf-links.ts")
export const SUGGESTIONS_SCRIPT = await textOf("suggestions.ts")
export const NARROWING_SCRIPT = await textOf("narrowing.ts")
export const PICTURE_SCRIPT = await textOf<typeof import("../../in-page/driver/drawn-picture.ts")>("drawn-picture.ts")
export const FOLDING_SCRIPT =
  await textOf<typeof import("../../in-page/driver/folded-pictures.ts")>("folded-pictures.ts")
export const SOCKETS_SCRIPT =
  await textOf<typeof import("../../in-page/driver/confined-sockets.ts")>("confined-sockets.ts")
export const SENT_FORM_SCRIPT = await textOf<typeof import("../../in-page/driver/sent-form.ts")>("sent-form.ts")
export const LAYOUT_SCRIPT = await textOf<typeof import("../../in-page/driver/first-layout.ts")>("first-layout.ts")
