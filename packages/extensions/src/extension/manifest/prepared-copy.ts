import { createHash } from "node:crypto"
import { copyFile, link, mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { dirname, join, posix, relative } from "node:path"
import { API_SCRIPT, API_TAG } from "../../shared/api-script.ts"
import type { Manifest } from "../../shared/manifest.ts"
import { isWorkerFile } from "../../shared/worker-file.ts"
import { type Allowed, type NativePlace, nativeManifest } from "./native-manifest.ts"
import { isSandboxed } from "./page-policy.ts"

interface CopyOptions extends Omit<NativePlace, "worker"> {
  readonly extension: Allowed & { readonly folder: string; readonly copy: string }
  /** What runs in each of the extension's own contexts before anything of its own. */
  readonly script: string
}

const AT_ONCE = 32

const share = (from: string, to: string): Promise<void> => link(from, to).catch(() => copyFile(from, to))

/** Before the first script of the page, and after what decides how the page is read. */
export const withScript = (html: string): string => {
  // Where no tag ends, each that begins would be followed to the end of the file.
  const tags = html.slice(0, html.lastIndexOf(">") + 1)
  const [opening] =
    /<head(?:\s[^>]*)?>/i.exec(tags) ?? /<html(?:\s[^>]*)?>/i.exec(tags) ?? /<!doctype[^>]*>/i.exec(tags) ?? []
  return opening === undefined ? API_TAG + html : html.replace(opening, () => opening + API_TAG)
}

const workerText = (worker: string | undefined, isModule: boolean): string => {
  const files = [`/${API_SCRIPT}`, ...(worker === undefined ? [] : [posix.join("/", worker)])]
  if (isModule) return files.map((file) => `import ${JSON.stringify(file)}\n`).join("")
  return `importScripts(${files.map((file) => JSON.stringify(file)).join(", ")})\n`
}

const copyPlain = async (path: string, to: string, isShown: boolean): Promise<void> =>
  isShown ? writeFile(to, withScript(await readFile(path, "utf8"))) : share(path, to)

/** Chromium refuses other names that begin with an underscore. */
const isReserved = (path: string): boolean => /^_(?!locales(?:[\\/]|$))/.test(path)

/** What a copy was made of: one that has all that still can be used again. */
const NOTE = "ferrune-copy"
/** Changes whenever copies are made in another way. */
const FORM = 2

/** Makes the folder that Chromium loads. The extension's own folder stays as it came. */
export const makeCopy = async (options: CopyOptions): Promise<void> => {
  const { folder: source, copy: target, manifest } = options.extension
  const note = createHash("sha256")
    .update(JSON.stringify([source, manifest, options.key, FORM]))
    .digest("hex")
  const isThere = (await readFile(join(target, NOTE), "utf8").catch(() => "")) === note
  if (!isThere) await copyFiles(source, target, manifest)
  await writeOwn(options)
  await writeFile(join(target, NOTE), note)
}

const copyFiles = async (source: string, target: string, manifest: Manifest): Promise<void> => {
  await rm(target, { recursive: true, force: true })
  await mkdir(target, { recursive: true })
  const entries = await readdir(source, { recursive: true, withFileTypes: true })
  const files = entries
    .filter((entry) => entry.isFile())
    .map((entry) => relative(source, join(entry.parentPath, entry.name)))
    .filter((path) => path !== "manifest.json" && !isReserved(path))
  for (const folder of new Set(files.map(dirname))) await mkdir(join(target, folder), { recursive: true })
  for (let start = 0; start < files.length; start += AT_ONCE)
    await Promise.all(
      files
        .slice(start, start + AT_ONCE)
        .map((path) =>
          copyPlain(
            join(source, path),
            join(target, path),
            /\.html?$/i.test(path) && !isSandboxed(manifest, `/${path}`),
          ),
        ),
    )
}

/** Our script is another at every start, and Chromium keeps a worker's scripts for as long as the worker has the same name. */
const writeOwn = async ({ extension, script, ...place }: CopyOptions): Promise<void> => {
  const { manifest, copy: target } = extension
  // What a worker imports is found from the worker's own folder.
  const worker = manifest.background?.service_worker?.replace(/^\/+/, "")
  const folder = posix.dirname(worker ?? "")
  const textWith = (file: string) => JSON.stringify(nativeManifest(extension, { ...place, worker: file }))
  const digest = createHash("sha256").update(script).update(textWith("")).digest("hex").slice(0, 16)
  const name = `ferrune-worker-${digest}.js`
  const there = (await readdir(join(target, folder))).filter(isWorkerFile)
  // Chromium may be reading it.
  if (there.includes(name)) return
  await Promise.all(there.map((former) => rm(join(target, folder, former), { force: true })))
  const file = posix.join(folder, name)
  const isModule = manifest.background?.type === "module"
  await writeFile(join(target, API_SCRIPT), script)
  await writeFile(join(target, "manifest.json"), textWith(file))
  await writeFile(join(target, file), workerText(worker, isModule))
}
