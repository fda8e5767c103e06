/*
 * Unpacks a zip archive in two stages: it is first inflated in memory, with names and running
 * totals checked entry by entry, and only then are folders and files written. An archive that
 * fails a check therefore leaves nothing on disk.
 */
import { mkdir, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { type Unzipped, unzip } from "fflate"

const MAX_BYTES = 512 * 1024 * 1024
const MAX_FILES = 20_000

/** Whether the name stays inside the folder that it is unpacked to, on every system. */
const isInner = (name: string): boolean =>
  name !== "" && !/^[/\\]|^[a-z]:|\0|\\/i.test(name) && !name.split("/").some((part) => part === ".." || part === ".")

const inflate = (archive: Uint8Array): Promise<Unzipped> =>
  new Promise((resolve, reject) => {
    let bytes = 0
    let files = 0
    let problem: Error | undefined
    const filter = ({ name, originalSize }: { name: string; originalSize: number }) => {
      bytes += originalSize
      files++
      // `??=` keeps the first problem, and from then on the filter turns down every entry. Folder
      // entries, which end in a slash, are skipped but still count towards the limits.
      if (!isInner(name)) problem ??= new Error("Its package writes outside its own folder")
      if (bytes > MAX_BYTES || files > MAX_FILES) problem ??= new Error("It is too large")
      return problem === undefined && !name.endsWith("/")
    }
    unzip(archive, { filter }, (cause, unpacked) => {
      if (problem ?? cause) reject(problem ?? new Error("Its package is damaged", { cause }))
      else resolve(unpacked)
    })
  })

/** Writes what is in the archive into a folder that is new. */
export const unpack = async (archive: Uint8Array, folder: string): Promise<void> => {
  const files = Object.entries(await inflate(archive))
  // `writeFile` makes no folders, so parents come first, each once: "a/b.js" and "a/c.js" share
  // "a".
  for (const parent of new Set(files.map(([name]) => dirname(join(folder, name)))))
    await mkdir(parent, { recursive: true })
  for (const [name, bytes] of files) await writeFile(join(folder, name), bytes)
}
