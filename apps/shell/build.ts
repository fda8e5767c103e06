import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { basename, dirname, join, relative } from "node:path"
import { build, type OutputFile, type Plugin } from "esbuild"
import { narrowImports } from "../../scripts/narrow-imports.ts"

const HOST_DOCUMENT = join(import.meta.dirname, "../../packages/platform/src/host/document")

/** Bundled code finds the files that lie beside its source. */
const keepPlace = (source: string, path: string, outDir: string): string => {
  const from = (target: string) => JSON.stringify(relative(outDir, target).replaceAll("\\", "/"))
  return source
    .replaceAll("import.meta.url", `new URL(${from(path)}, import.meta.url).href`)
    .replaceAll("import.meta.dirname", `(import.meta.dirname + "/" + ${from(dirname(path))})`)
}

const sources = (outDir: string): Plugin => ({
  name: "sources",
  setup: ({ onLoad }) =>
    onLoad({ filter: /\.ts$/ }, async ({ path }) => ({
      contents: narrowImports(keepPlace(await readFile(path, "utf8"), path, outDir)),
      loader: "ts",
    })),
})

const styleSheets: Plugin = {
  name: "style sheets",
  setup: ({ onLoad }) =>
    onLoad({ filter: /\.css$/ }, async ({ path }) => ({
      contents: `const sheet = new CSSStyleSheet()
        sheet.replaceSync(${JSON.stringify(await readFile(path, "utf8"))})
        export default sheet`,
    })),
}

/** A window's host document comes with one script instead of twenty. */
const hostFiles: Plugin = {
  name: "host files",
  setup: ({ onLoad }) =>
    onLoad({ filter: /host-files\.ts$/ }, async () => {
      const entryPoints = [join(HOST_DOCUMENT, "main.ts")]
      const script = await build({ entryPoints, bundle: true, format: "esm", write: false, plugins: [styleSheets] })
      const asWritten = ["index.html", "host.css"].map((name) => [
        name,
        readFileSync(join(HOST_DOCUMENT, name), "utf8"),
      ])
      const files = [...asWritten, ["main.ts", script.outputFiles[0]?.text]]
      return { contents: `export const readHostFiles = async () => new Map(${JSON.stringify(files)})` }
    }),
}

/** Another process may be starting from these files, or building the same ones. */
const replaceFiles = (outDir: string, files: ReadonlyArray<OutputFile>): void => {
  mkdirSync(outDir, { recursive: true })
  for (const { path, contents } of files) {
    writeFileSync(`${path}.${process.pid}`, contents)
    renameSync(`${path}.${process.pid}`, path)
  }
  const isStale = (path: string) => path.endsWith(".js") && !files.some((file) => file.path === path)
  for (const name of readdirSync(outDir)) if (isStale(join(outDir, name))) rmSync(join(outDir, name), { force: true })
}

/**
 * Bundles a script that starts the browser, and gives the file to run. The sources run as they stand too, but their many
 * hundred modules take three times as long to load and stay in memory.
 */
export const buildShell = async (entry: string): Promise<string> => {
  const name = basename(entry, ".ts")
  const outDir = join(import.meta.dirname, "dist", name)
  const { outputFiles } = await build({
    entryPoints: [entry],
    outdir: outDir,
    bundle: true,
    splitting: true,
    platform: "node",
    format: "esm",
    external: ["sharp"],
    write: false,
    plugins: [hostFiles, sources(outDir)],
    logLevel: "warning",
  })
  replaceFiles(outDir, outputFiles)
  return join(outDir, `${name}.js`)
}

if (import.meta.main) await buildShell(join(import.meta.dirname, "src", "main.ts"))
