import { join } from "node:path"
import { build } from "esbuild"

const textOf = async (name: string, define = {}): Promise<string> => {
  const { outputFiles } = await build({
    entryPoints: [join(import.meta.dirname, "../in-page", name)],
    bundle: true,
    format: "iife",
    write: false,
    minifyWhitespace: true,
    define,
  })
  return outputFiles[0]?.text ?? ""
}

/**
 * What runs in an extension's own contexts, in its world of a web page, in its own page that a web page frames, and between
 * them. A bundled application has them ready-made.
 */
export const NATIVE_SCRIPT = await textOf("own/native.ts", {
  FRAMED_WORKER: JSON.stringify(await textOf("own/framed-worker.ts")),
})
export const CONTENT_SCRIPT = await textOf("web/content.ts", { IS_OWN_PAGE: "false" })
export const FRAMED_SCRIPT = await textOf("web/content.ts", { IS_OWN_PAGE: "true" })
export const RELAY_SCRIPT = await textOf("helpers/relay.ts")
export const COMMAND_KEYS_SCRIPT = await textOf("helpers/command-keys.ts")
