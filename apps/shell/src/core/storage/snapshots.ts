/*
 * Names the picture files of web pages and gives them addresses that differ by version. `found`
 * and `taken` set the versions, `url` builds an address from them, and `file` turns an address
 * back into a folder and name. An address resolves only after `url` has given one for that file.
 */
import { createHash } from "node:crypto"

export const SNAPSHOT_DIR = "snapshots"
export const SNAPSHOT_MAX_WIDTH = 2400
export const SNAPSHOT_SCHEME = "vesk-snapshot"

/**
 * 24 hex digits are valid both in a file name and as the host part of an address.
 */
const digest = (text: string) => createHash("sha1").update(text).digest("hex").slice(0, 24)

export const snapshotName = (url: string): string => `${digest(url)}.jpg`

export const keepsSnapshot = (url: string): boolean => /^https?:\/\//i.test(url)

export const unusedSnapshots = (names: ReadonlyArray<string>, urls: ReadonlyArray<string>): ReadonlyArray<string> => {
  const needed = new Set(urls.filter(keepsSnapshot).map(snapshotName))
  return names.filter((name) => !needed.has(name))
}

interface SnapshotFile {
  /** The profile's folder. */
  readonly dir: string
  readonly name: string
}

/** Gives each tab picture an address that changes with the picture. */
export const makeSnapshots = () => {
  const versions = new Map<string, number>()
  const files = new Map<string, SnapshotFile>()
  // The NUL keeps folder and name apart, since neither can contain one: "/a" with "b.jpg" never
  // joins to the same text as "/ab" with ".jpg".
  const keyOf = ({ dir, name }: SnapshotFile) => digest(`${dir}\0${name}`)

  return {
    url: (dir: string, pageUrl: string): string | null => {
      const file = { dir, name: snapshotName(pageUrl) }
      const key = keyOf(file)
      const version = keepsSnapshot(pageUrl) ? versions.get(key) : undefined
      // Compares with undefined because 0 is a real version, the one `found` gives.
      if (version === undefined) return null
      files.set(key, file)
      return `${SNAPSHOT_SCHEME}://${key}/${version}`
    },
    taken: (dir: string, pageUrl: string): void => {
      const key = keyOf({ dir, name: snapshotName(pageUrl) })
      versions.set(key, (versions.get(key) ?? 0) + 1)
    },
    found: (dir: string, names: ReadonlyArray<string>): void => {
      // Sets a known picture back to 0 too, so this belongs before the first `taken` for the
      // folder.
      for (const name of names) if (name.endsWith(".jpg")) versions.set(keyOf({ dir, name }), 0)
    },
    file: (address: string): SnapshotFile | undefined => files.get(/:\/\/([^/]*)/.exec(address)?.[1] ?? ""),
  }
}

export type Snapshots = ReturnType<typeof makeSnapshots>
