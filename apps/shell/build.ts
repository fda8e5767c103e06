import { mkdirSync, readdirSync, renameSync, rmSync, writeFileSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { basename, dirname, join, relative } from "node:path"
import { build, type Metafile, type OutputFile, type Plugin } from "esbuild"
import { narrowImports } from "../../scripts/narrow-imports.ts"
import { BUNDLING, readyMade } from "../../scripts/ready-made.ts"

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

/** One of Node's own modules loads when something of it is first used, and not with all that import it. */
const whenUsed = (name: string): string => `
  let loaded
  const load = () => (loaded ??= process.getBuiltinModule(${JSON.stringify(name)}))
  Object.defineProperty(exports, "default", { get: load })
  for (const member of ${JSON.stringify(Object.keys(process.getBuiltinModule(name) ?? {}))})
    Object.defineProperty(exports, member, { enumerable: true, get: () => load()[member] })`

const builtIns: Plugin = {
  name: "built-in modules",
  setup: ({ onResolve, onLoad }) => {
    onResolve({ filter: /^node:/ }, ({ path, kind }) =>
      kind === "import-statement"
        ? { path: path.replace("/", "_"), namespace: "built-in", pluginData: path }
        : undefined,
    )
    onLoad({ filter: /./, namespace: "built-in" }, ({ pluginData }) => ({ contents: whenUsed(pluginData) }))
  },
}

/** Each file that imports one of them would get a copy of its own, twelve thousand properties in all. */
const shareBuiltIns = (code: string): string => code.replace(/__toESM\(\s*(require_node_\w+\(\)),\s*1\)/g, "$1")

/** Nothing is bundled or hashed at a start. */
const readyMadeModules: Plugin = {
  name: "ready-made modules",
  setup: ({ onLoad }) => {
    for (const filter of [BUNDLING, /[\\/]page-digests\.ts$/])
      onLoad({ filter }, async ({ path }) => ({ contents: await readyMade(path) }))
  },
}

/** What is loaded when it is first used, as it takes long and stays in memory. */
const LATE = ["sharp", "x11"]

/** One import from the wrong place would bring it to every start, and nothing else would tell. */
const expectLate = ({ inputs }: Metafile): void => {
  for (const [file, { imports }] of Object.entries(inputs))
    for (const { path, kind } of imports)
      if (kind === "import-statement" && LATE.includes(path))
        throw new Error(`${file} loads "${path}" at the start; \`await import("${path}")\` waits until it is used`)
}

/** Another process may be starting from these files, or building the same ones. */
const replaceFiles = (outDir: string, files: ReadonlyArray<OutputFile>): void => {
  mkdirSync(outDir, { recursive: true })
  for (const { path, text } of files) {
    writeFileSync(`${path}.${process.pid}`, shareBuiltIns(text))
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
  const { outputFiles, metafile } = await build({
    entryPoints: [entry],
    outdir: outDir,
    bundle: true,
    splitting: true,
    platform: "node",
    format: "esm",
    external: LATE,
    metafile: true,
    minifyWhitespace: true,
    minifySyntax: true,
    lineLimit: 160,
    write: false,
    plugins: [builtIns, readyMadeModules, sources(outDir)],
    logLevel: "warning",
  })
  expectLate(metafile)
  replaceFiles(outDir, outputFiles)
  return join(outDir, `${name}.js`)
}

if (import.meta.main) await buildShell(join(import.meta.dirname, "src", "main.ts"))
