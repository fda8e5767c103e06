// biome-ignore-all lint/style/noRestrictedImports: this builds the interface; it is no part of it
import { cp, glob, mkdir, readFile, rm, writeFile } from "node:fs/promises"
import { basename, dirname, join, relative } from "node:path"
import { fileURLToPath } from "node:url"
import { type BuildOptions, build, context, type Metafile, type Plugin } from "esbuild"
import { narrowImports } from "../../scripts/narrow-imports.ts"
import { budgets } from "./part-budgets.ts"

const root = dirname(fileURLToPath(import.meta.url))
const source = join(root, "src")
const look = join(root, "..", "..", "packages", "interface", "src", "look")

type BuildInterfaceOptions = {
  readonly outDir?: string
  /** Keeps building after each change, until the answered function is called. */
  readonly watch?: boolean
}

/** One style sheet: the look, then what the components' own folders add, then what must come last. */
const styles: Plugin = {
  name: "styles",
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /^styles$/ }, () => ({ path: "styles", namespace: "styles" }))
    onLoad({ filter: /.*/, namespace: "styles" }, async () => {
      const own = await Array.fromAsync(glob("**/*.css", { cwd: source }))
      const sheets = [join(look, "index.css"), ...own.sort().map((sheet) => `./${sheet}`), join(look, "motion.css")]
      return {
        contents: sheets.map((sheet) => `@import ${JSON.stringify(sheet)};`).join("\n"),
        loader: "css",
        resolveDir: source,
        watchDirs: [source, look, ...new Set(own.map((sheet) => join(source, dirname(sheet))))],
      }
    })
  },
}

const sources: Plugin = {
  name: "sources",
  setup({ onLoad }) {
    onLoad({ filter: /\.tsx?$/ }, async ({ path }) => ({
      contents: narrowImports(await readFile(path, "utf8")),
      loader: path.endsWith("x") ? "tsx" : "ts",
    }))
  },
}

/**
 * It names the parts that all roots share and the main root, which would otherwise be asked for one after the other. The largest
 * come first: what is still on its way when another document of the window asks for it is fetched twice.
 */
const writeDocument = async (outDir: string, built: Metafile["outputs"]): Promise<void> => {
  const shared = Object.entries(built).filter(([path]) => /^(chunk|app)-/.test(basename(path)))
  const names = shared.toSorted(([, a], [, b]) => b.bytes - a.bytes).map(([path]) => basename(path))
  const links = names.map((name) => `<link rel="modulepreload" href="./parts/${name}">`).join("")
  const document = await readFile(join(source, "index.html"), "utf8")
  await writeFile(join(outDir, "index.html"), document.replace("</head>", `${links}</head>`))
}

/** What the windows wear. Chromium refuses a picture that names no size. */
const writeIcon = async (outDir: string): Promise<void> => {
  const mark = await readFile(join(look, "ferrune/raded.svg"), "utf8")
  await writeFile(join(outDir, "icon.svg"), mark.replace("<svg ", '<svg width="512" height="512" '))
}

const files = (outDir: string): Plugin => ({
  name: "files",
  setup({ onEnd }) {
    onEnd(async ({ metafile }) => {
      await mkdir(outDir, { recursive: true })
      await Promise.all([
        writeDocument(outDir, metafile?.outputs ?? {}),
        writeIcon(outDir),
        ...["ferrune", "app-icons"].map((folder) => cp(join(look, folder), join(outDir, folder), { recursive: true })),
      ])
    })
  },
})

const options = (outDir: string): BuildOptions => ({
  entryPoints: { entry: join(source, "entry.tsx"), styles: "styles" },
  outdir: outDir,
  bundle: true,
  splitting: true,
  metafile: true,
  format: "esm",
  target: "chrome152",
  minify: true,
  sourcemap: false,
  chunkNames: "parts/[name]-[hash]",
  assetNames: "fonts/[name]",
  loader: { ".woff2": "file" },
  plugins: [styles, sources, files(outDir), budgets],
  logLevel: "warning",
})

/** Classic scripts: what stands inside the document of each mod's frame, and what draws styled shots in space. */
const classicScripts = (outDir: string): BuildOptions => ({
  entryPoints: {
    "widget-runtime": join(source, "mods", "frame", "main.ts"),
    "shot-stage": join(source, "stage", "main.ts"),
  },
  outdir: outDir,
  bundle: true,
  format: "iife",
  target: "chrome152",
  minify: true,
  loader: { ".woff2": "binary" },
  plugins: [sources],
  logLevel: "warning",
})

/** Builds the interface documents; answers what ends the watching. */
export const buildInterface = async ({
  outDir = join(root, "dist"),
  watch = false,
}: BuildInterfaceOptions = {}): Promise<() => Promise<void>> => {
  await rm(join(outDir, "parts"), { recursive: true, force: true })
  const bundles = [options(outDir), classicScripts(outDir)]
  if (!watch) {
    await Promise.all(bundles.map(build))
    return async () => {}
  }
  const building = await Promise.all(bundles.map(context))
  await Promise.all(building.map((one) => one.rebuild()))
  await Promise.all(building.map((one) => one.watch()))
  return async () => void (await Promise.all(building.map((one) => one.dispose())))
}

if (import.meta.main) {
  const start = performance.now()
  await buildInterface()
  console.log(`Built ${relative(process.cwd(), join(root, "dist"))} in ${Math.round(performance.now() - start)} ms`)
}
