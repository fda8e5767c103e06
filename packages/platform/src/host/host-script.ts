import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { build, type Plugin } from "esbuild"

const FOLDER = join(import.meta.dirname, "../in-window")

const styleSheets: Plugin = {
  name: "style sheets",
  setup: ({ onLoad }) =>
    onLoad({ filter: /\.css$/ }, async ({ path }) => ({
      contents: `const sheet = new CSSStyleSheet()
        sheet.replaceSync(${JSON.stringify(await readFile(path, "utf8"))})
        export default sheet`,
    })),
}

const { outputFiles } = await build({
  entryPoints: [join(FOLDER, "main.ts")],
  bundle: true,
  minify: true,
  format: "iife",
  write: false,
  plugins: [styleSheets],
})

/** All that runs in a host document, with its styles, as one script. A bundled application has it ready-made. */
export const HOST_SCRIPT = outputFiles[0]?.text ?? ""
