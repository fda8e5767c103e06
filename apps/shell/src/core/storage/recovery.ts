import { randomUUID } from "node:crypto"
import { basename, dirname, isAbsolute, join, relative, sep } from "node:path"

export const tempOf = (file: string): string =>
  join(dirname(file), `.${basename(file)}.${randomUUID().slice(0, 8)}.tmp`)

export const isTempOf = (file: string, entry: string): boolean =>
  entry.startsWith(`.${basename(file)}.`) && entry.endsWith(".tmp")

export const backupOf = (file: string): string => `${file}.bak`

export const setAsideOf = (file: string, now: number): string =>
  `${file}.corrupt-${new Date(now).toISOString().replaceAll(":", "-")}`

export const isSetAside = (file: string, entry: string): boolean => entry.startsWith(`${basename(file)}.corrupt-`)

/** Whether the path lies in the folder; a folder lies in itself. */
export const isInside = (path: string, folder: string): boolean => {
  const way = relative(folder, path)
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}
