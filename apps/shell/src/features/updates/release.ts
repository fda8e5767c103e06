/*
 * Finds a build in a JSON feed and downloads its file, held to the size and SHA-512 that the feed
 * gives. `findRelease` comes first, and its `file` goes to `downloadRelease` with the same feed
 * address, because the file lies beside the feed. Failures are thrown for the caller to put into
 * words.
 */
import { createHash } from "node:crypto"
import { createReadStream, createWriteStream } from "node:fs"
import { mkdir, rm } from "node:fs/promises"
import { basename, join } from "node:path"
import { Readable } from "node:stream"
import { pipeline } from "node:stream/promises"
import type { ReadableStream } from "node:stream/web"
import { Schema } from "effect"
import { compareVersions, feedFolderOf } from "./update-rules.ts"

/** What lies at the feed's address: the newest build, with a file for each kind of copy. */
const ReleaseFeed = Schema.Struct({
  version: Schema.String,
  files: Schema.Array(
    Schema.Struct({
      kind: Schema.Literals(["Nsis", "AppImage", "Deb"]),
      name: Schema.String,
      size: Schema.Int,
      sha512: Schema.String,
    }),
  ),
})
type ReleaseFile = (typeof ReleaseFeed.Type)["files"][number]

/**
 * Throws when the JSON doesn't fit, so one file of an unlisted `kind` fails the whole feed.
 */
const decodeFeed = Schema.decodeUnknownSync(ReleaseFeed)

const FEED_TIMEOUT_MS = 30_000
const DOWNLOAD_TIMEOUT_MS = 30 * 60_000

const get = async (url: string, timeout: number): Promise<Response> => {
  const response = await fetch(url, { signal: AbortSignal.timeout(timeout) })
  if (!response.ok) throw new Error(`${basename(new URL(url).pathname)}: ${response.status} ${response.statusText}`)
  return response
}

/** The newer build's file for this kind of copy; nothing when this is the newest. */
export const findRelease = async (feed: string, kind: string, version: string) => {
  const release = decodeFeed(await (await get(feed, FEED_TIMEOUT_MS)).json())
  const file = release.files.find((one) => one.kind === kind)
  // An equal version compares as 0 and counts as nothing new, as does a feed version that can't be
  // read.
  if (compareVersions(release.version, version) <= 0 || file === undefined) return undefined
  return { version: release.version, file }
}

const digestOf = async (path: string): Promise<string> => {
  const hash = createHash("sha512")
  await pipeline(createReadStream(path), hash)
  return hash.digest("base64")
}

/** Downloads the file into the folder. What isn't exactly what the release says is thrown away. */
export const downloadRelease = async (feed: string, file: ReleaseFile, folder: string): Promise<string> => {
  // Folder parts are dropped, so "a/b.deb" is asked for and stored as "b.deb".
  const name = basename(file.name)
  const path = join(folder, name)
  await mkdir(folder, { recursive: true, mode: 0o700 })
  const { body } = await get(new URL(encodeURIComponent(name), feedFolderOf(feed)).href, DOWNLOAD_TIMEOUT_MS)
  if (body === null) throw new Error(`${name} is empty`)
  let received = 0
  // Counts while streaming, so an oversized body stops before the excess chunk is written. A body
  // that is too short passes here and fails at the digest.
  const limit = async function* (chunks: AsyncIterable<Uint8Array>) {
    for await (const chunk of chunks) {
      received += chunk.length
      if (received > file.size) throw new Error(`${name} is larger than the release says`)
      yield chunk
    }
  }
  try {
    await pipeline(Readable.fromWeb(body as ReadableStream), limit, createWriteStream(path, { mode: 0o600 }))
    if ((await digestOf(path)) !== file.sha512) throw new Error(`${name} is not what the release says`)
    return path
  } catch (cause) {
    // `force` keeps a file that was never created from hiding the real cause.
    await rm(path, { force: true })
    throw cause
  }
}
