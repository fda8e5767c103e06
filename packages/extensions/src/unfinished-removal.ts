import { mkdir, readFile, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { NativeLoading } from "./native-loading.ts"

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
