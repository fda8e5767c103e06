import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { NativeLoading } from "../extension/native-loading.ts"

/**
 * Chromium clears what an extension stored only when it ends one that it knows. So the copy, which nothing is left of but its
 * name and its key, is loaded once more.
 */
export const finishRemoval = async ({ load, unload }: NativeLoading, folder: string): Promise<void> => {
  const copy = join(folder, "loaded")
  const text = await readFile(join(copy, "manifest.json"), "utf8").catch(() => undefined)
  if (text !== undefined) {
    const { name, version, key } = JSON.parse(text) as Record<string, string>
    await rm(copy, { recursive: true, force: true })
    await mkdir(copy)
    await writeFile(join(copy, "manifest.json"), JSON.stringify({ manifest_version: 3, name, version, key }))
    await unload(await load(copy))
  }
  await rm(folder, { recursive: true, force: true })
}

/** What partitions of an earlier run, which ended too soon to take it along, have left in their folders and in Chromium. */
export const forgetLeft = async (
  root: string,
  loading: NativeLoading,
  clearRequests: () => Promise<unknown>,
): Promise<void> => {
  const namesIn = (folder: string) => readdir(folder).catch((): Array<string> => [])
  const partitions = await namesIn(root)
  if (partitions.length === 0) return
  await loading.whenShown
  const folders = partitions.map((name) => join(root, name))
  for (const partition of folders)
    for (const id of await namesIn(partition))
      await finishRemoval(loading, join(partition, id)).catch((cause: unknown) =>
        console.error(`The extension ${id} was left behind`, cause),
      )
  await clearRequests()
  await Promise.all(folders.map((partition) => rm(partition, { recursive: true, force: true })))
}
