/*
 * Offers the commands and actions of the imports while their code is loaded through a dynamic
 * import. Each entry goes through the late wrapper and picks its function from the built feature.
 */
import type { Feature } from "../../core/feature.ts"
import { late } from "../../process/late.ts"
import type { Around } from "./imports.ts"

export const importsOf = (browser: Around) => {
  const imports = late(async () => (await import("./imports.ts")).makeImports(browser))
  return {
    commands: {
      OpenArcImport: imports.calling(({ commands }) => commands.OpenArcImport),
      ImportFromArc: imports.calling(({ commands }) => commands.ImportFromArc),
      OpenChromiumImport: imports.calling(({ commands }) => commands.OpenChromiumImport),
      ImportFromChromium: imports.calling(({ commands }) => commands.ImportFromChromium),
      StopImport: imports.calling(({ stop }) => stop),
    },
    actions: {
      ImportFromArc: imports.calling(({ actions }) => actions.ImportFromArc),
      ImportArcThemes: imports.calling(({ actions }) => actions.ImportArcThemes),
      ImportBookmarks: imports.calling(({ actions }) => actions.ImportBookmarks),
    },
    // Asks only for what is already loaded, so that publishing the state doesn't itself bring in
    // the importers. Until then it adds nothing.
    state: () => imports.ifLoaded()?.state() ?? {},
    overlayLeft: () => imports.ifLoaded()?.overlayLeft(),
    rescan: imports.calling(({ rescan }) => rescan),
  } satisfies Feature & Record<"rescan", () => void>
}
