import { build } from "esbuild"
import type { DocumentScript } from "./script-call.ts"

/**
 * A module that runs in documents, with all that it imports, as an expression whose value holds what the module exports.
 * What it is told by the main process is declared in it and put before its text.
 */
export const documentScript = async <Exports>(path: string): Promise<DocumentScript<Exports>> => {
  const { outputFiles } = await build({
    entryPoints: [path],
    bundle: true,
    minify: true,
    format: "iife",
    globalName: "exported",
    // At the end, they would come after the expression.
    legalComments: "inline",
    write: false,
    tsconfigRaw: {},
  })
  const text = (outputFiles[0]?.text ?? "").replace(/^var exported=|;\s*$/g, "")
  // As modules are. A page that one of them calls could get hold of its functions by the stack otherwise.
  return text.replace("{", '{"use strict";')
}
