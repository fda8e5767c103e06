import { mkdir, mkdtemp, readdir, readFile, rename, rm, rmdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { manifestIn, readManifest } from "../extension/manifest/manifest.ts"
import type { Manifest } from "../shared/manifest.ts"
import { readPackage } from "./package-file.ts"
import { unpack } from "./unpack.ts"

export interface InstalledFiles {
  readonly id: string
  readonly folder: string
  readonly manifest: Manifest
}

const ID = /^[a-p]{32}$/

export const compareVersions = (a: string, b: string): number => {
  const [left, right] = [a, b].map((version) => version.split(".").map(Number)) as [Array<number>, Array<number>]
  const at = [0, 1, 2, 3].find((index) => (left[index] ?? 0) !== (right[index] ?? 0))
  return at === undefined ? 0 : (left[at] ?? 0) - (right[at] ?? 0)
}

/** Stands in the folder of an extension that is on its way out, until all of it is gone. */
const REMOVED = "removed"
const UNPACKING = "unpacking-"

/** The newest version that lies whole in the extension's folder. */
export const newest = async (folder: string, id: string): Promise<InstalledFiles | undefined> => {
  const names = await readdir(join(folder, id)).catch((): Array<string> => [])
  if (names.includes(REMOVED)) return undefined
  const versions = names.filter((name) => /^\d+(\.\d+)*$/.test(name)).toSorted((a, b) => compareVersions(b, a))
  for (const version of versions) {
    const place = join(folder, id, version)
    const manifest = await manifestIn(place).catch(
      (cause: unknown) => void console.error(`${place} is no extension`, cause),
    )
    if (manifest) return { id, folder: place, manifest }
  }
  return undefined
}

/** Every extension that lies in a profile's folder: one folder for each, named by its id, and in it one for each version. */
export const installedIn = async (folder: string): Promise<ReadonlyArray<InstalledFiles>> => {
  const ids = (await readdir(folder).catch(() => [])).filter((name) => ID.test(name))
  return (await Promise.all(ids.map((id) => newest(folder, id)))).filter((found) => found !== undefined)
}

export const markRemoved = async (folder: string, id: string): Promise<void> => {
  await mkdir(join(folder, id), { recursive: true })
  await writeFile(join(folder, id, REMOVED), "")
}

/** Clears away what an install left that never came to its end, and gives the extensions whose removal didn't. */
export const tidy = async (folder: string): Promise<ReadonlyArray<string>> => {
  const ids = (await readdir(folder).catch(() => [])).filter((name) => ID.test(name))
  const removed = ids.map(async (id) => {
    const names = await readdir(join(folder, id)).catch((): Array<string> => [])
    const halves = names.filter((name) => name.startsWith(UNPACKING))
    for (const half of halves) await discard(folder, id, join(folder, id, half))
    return names.includes(REMOVED) ? [id] : []
  })
  return (await Promise.all(removed)).flat()
}

/** Unpacks a signed package. It counts as installed only once it is `settle`d. */
export const unpackInto = async (folder: string, id: string, file: Buffer): Promise<InstalledFiles> => {
  const { archive, publicKey } = readPackage(file, id)
  await mkdir(join(folder, id), { recursive: true, mode: 0o700 })
  const half = await mkdtemp(join(folder, id, UNPACKING))
  try {
    await unpack(archive, half)
    const text = await readFile(join(half, "manifest.json"), "utf8")
    const manifest = { ...readManifest(text), key: Buffer.from(publicKey).toString("base64") }
    await writeFile(join(half, "manifest.json"), JSON.stringify(manifest, null, 2))
    return { id, folder: half, manifest }
  } catch (cause) {
    await discard(folder, id, half)
    throw cause
  }
}

/** Puts it beside the versions that are there. */
export const settle = async (
  folder: string,
  { id, folder: half, manifest }: InstalledFiles,
): Promise<InstalledFiles> => {
  const place = join(folder, id, manifest.version)
  await rm(place, { recursive: true, force: true })
  await rename(half, place)
  return { id, folder: place, manifest }
}

/** Leaves nothing of an extension that had nothing else there. */
export const discard = async (folder: string, id: string, place: string): Promise<void> => {
  try {
    await rm(place, { recursive: true, force: true })
    await rmdir(join(folder, id)).catch(() => {})
  } catch (cause) {
    console.warn("A declined extension's files were left behind", cause)
  }
}

/** Versions that another one has taken the place of. */
export const removeOthers = async ({ id, manifest }: InstalledFiles, folder: string): Promise<void> => {
  const others = (await readdir(join(folder, id))).filter((name) => /^\d/.test(name) && name !== manifest.version)
  await Promise.all(others.map((name) => rm(join(folder, id, name), { recursive: true, force: true })))
}
