import { glob, mkdir, readFile, rename, writeFile } from "node:fs/promises"
import { join, relative } from "node:path"
import { defaultThemeVariables, type StyleRecord } from "@ferrune/interface/theme"
import { build, type Plugin } from "esbuild"
import sharp from "sharp"
import { narrowImports } from "../../scripts/narrow-imports.ts"

const source = join(import.meta.dirname, "src")
const look = join(import.meta.dirname, "..", "..", "packages", "interface", "src", "look")
const outDir = join(import.meta.dirname, "..", "ui", "dist", "ferrune", "quarn")

const ICON_SIZE = 256

const pages = [
  { id: "tools", icon: "outils" },
  { id: "manage", icon: "dashboard" },
  { id: "caisse", icon: "pos" },
]

const ruleOf = (variables: StyleRecord): string =>
  `.theme{${Object.entries(variables)
    .map(([name, value]) => `${name}:${value}`)
    .join(";")}}`

/** No state of the browser reaches these pages, so they wear its first theme, by day and by night as the system says. */
const theme = `${ruleOf(defaultThemeVariables("Light"))}
@media (prefers-color-scheme: dark){${ruleOf(defaultThemeVariables("Dark"))}}`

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

const bundle = async (id: string): Promise<{ readonly script: string; readonly style: string }> => {
  const { outputFiles } = await build({
    entryPoints: { script: join(source, id, "main.tsx"), style: "styles" },
    outdir: outDir,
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

/** The browser may be serving these files. */
const replaceFile = async (name: string, content: string | Buffer): Promise<void> => {
  const path = join(outDir, name)
  await writeFile(`${path}.${process.pid}`, content)
  await rename(`${path}.${process.pid}`, path)
}

const buildPage = async ({ id, icon }: (typeof pages)[number]): Promise<void> => {
  const [{ script, style }, picture] = await Promise.all([
    bundle(id),
    sharp(join(look, "ferrune", `${icon}.svg`), { density: 300 })
      .resize(ICON_SIZE)
      .png()
      .toBuffer(),
  ])
  const document = `<!doctype html>
<html lang="fr" class="theme">
<head><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>Ferrune · Quarn ${id}</title><style>${style}</style></head>
<body><div id="root"></div><script>${script}</script></body>
</html>
`
  await Promise.all([replaceFile(`${id}.html`, document), replaceFile(`${id}.png`, picture)])
}

const start = performance.now()
await mkdir(outDir, { recursive: true })
await Promise.all(pages.map(buildPage))
console.log(`Built ${relative(process.cwd(), outDir)} in ${Math.round(performance.now() - start)} ms`)
