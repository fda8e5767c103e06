import { glob, readFile } from "node:fs/promises"
import { join } from "node:path"
import { defaultThemeVariables, type StyleRecord } from "@ferrune/interface/theme"
import { build, type Plugin } from "esbuild"
import { narrowImports } from "../../scripts/narrow-imports.ts"

const source = join(import.meta.dirname, "src")
const look = join(import.meta.dirname, "..", "..", "packages", "interface", "src", "look")

const ruleOf = (selector: string, variables: StyleRecord): string =>
  `${selector}{${Object.entries(variables)
    .map(([name, value]) => `${name}:${value}`)
    .join(";")}}`

const [light, dark] = [defaultThemeVariables("Light"), defaultThemeVariables("Dark")]

/**
 * No state of the browser reaches these pages, so they wear its first theme, by day and by night as the system says, or as
 * a till is set.
 */
const theme = `${ruleOf(".theme", light)}
@media (prefers-color-scheme: dark){${ruleOf('.theme:not([data-theme="light"])', dark)}}
${ruleOf('.theme[data-theme="dark"]', dark)}`

const sheetsIn = async (folder: string): Promise<ReadonlyArray<string>> => {
  const sheets = await Array.fromAsync(glob(`${folder}/**/*.css`, { cwd: source }))
  return sheets.sort().map((sheet) => `./${sheet}`)
}

/** A page's style sheet: the look, what all three share, then what its own folder adds. */
const styles = (id: string): Plugin => ({
  name: "styles",
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /^(styles|theme)$/ }, ({ path }) => ({ path, namespace: "styles" }))
    onLoad({ filter: /^theme$/, namespace: "styles" }, () => ({ contents: theme, loader: "css" }))
    onLoad({ filter: /^styles$/, namespace: "styles" }, async () => {
      const looks = ["tokens.css", "kit.css"].map((name) => join(look, name))
      const sheets = [...looks, "theme", ...(await sheetsIn("page")), ...(await sheetsIn(id))]
      return {
        contents: sheets.map((sheet) => `@import ${JSON.stringify(sheet)};`).join("\n"),
        loader: "css",
        resolveDir: source,
      }
    })
  },
})

const sources: Plugin = {
  name: "sources",
  setup({ onLoad }) {
    onLoad({ filter: /\.ts$/ }, async ({ path }) => ({
      contents: narrowImports(await readFile(path, "utf8")),
      loader: "ts",
    }))
  },
}

/** The one script and the one style sheet of a page, or of another entry that wears its styles. */
export const bundlePage = async (
  id: string,
  entry = join(source, id, "main.tsx"),
): Promise<{ readonly script: string; readonly style: string }> => {
  const { outputFiles } = await build({
    entryPoints: { script: entry, style: "styles" },
    outdir: source,
    bundle: true,
    write: false,
    format: "iife",
    target: "chrome152",
    minify: true,
    loader: { ".woff2": "dataurl", ".svg": "dataurl", ".png": "dataurl", ".jpg": "dataurl", ".webp": "dataurl" },
    plugins: [styles(id), sources],
    logLevel: "warning",
  })
  const text = (ending: string) => outputFiles.find(({ path }) => path.endsWith(ending))?.text.trim() ?? ""
  // Inside a script element this would open a comment that swallows the element's end.
  return { script: text(".js").replaceAll("<!--", "\\x3C!--"), style: text(".css") }
}
