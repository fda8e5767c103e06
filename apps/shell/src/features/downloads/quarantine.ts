import { execFile } from "node:child_process"
import { randomUUID } from "node:crypto"
import { promisify } from "node:util"
import { withoutCredentials } from "@ferrune/protocol"
import { type Cause, Clock, Effect, Schema } from "effect"
import { Disk } from "../../core/storage/disk.ts"

/** Where a file came from. Both are empty for a private profile's. */
interface DownloadSource {
  readonly url: string
  readonly referrer?: string | undefined
}

class QuarantineFailed extends Schema.TaggedError<QuarantineFailed>()("QuarantineFailed", {
  path: Schema.String,
  cause: Schema.Defect(),
}) {}

const TOOL_TIMEOUT_MS = 10_000

const run = promisify(execFile)

const markedUrl = (url = ""): string | undefined => {
  const address = URL.parse(url)
  return address && /^https?:$/.test(address.protocol) ? withoutCredentials(address.href) : undefined
}

export const quarantineValue = (now: number, id: string): string =>
  ["0081", Math.floor(now / 1000).toString(16), "Vesk", id].join(";")

export const zoneIdentifier = ({ url, referrer }: DownloadSource): string => {
  const from = markedUrl(referrer)
  const lines = [
    "[ZoneTransfer]",
    "ZoneId=3",
    ...(from === undefined ? [] : [`ReferrerUrl=${from}`]),
    `HostUrl=${markedUrl(url) ?? "about:internet"}`,
  ]
  return lines.map((line) => `${line}\r\n`).join("")
}

const markOnMac = Effect.fnUntraced(function* (path: string) {
  const value = quarantineValue(yield* Clock.currentTimeMillis, randomUUID().toUpperCase())
  yield* Effect.tryPromise({
    try: () => run("/usr/bin/xattr", ["-w", "com.apple.quarantine", value, path], { timeout: TOOL_TIMEOUT_MS }),
    catch: (cause) => new QuarantineFailed({ path, cause }),
  })
})

const markOnWindows = Effect.fnUntraced(function* (path: string, source: DownloadSource) {
  const disk = yield* Disk
  yield* Effect.tryPromise(() => disk.promises.writeFile(`${path}:Zone.Identifier`, zoneIdentifier(source)))
})

/** Tells the system that a file came from the internet, so that it can warn before running it. */
export const markDownloaded = (
  path: string,
  source: DownloadSource,
): Effect.Effect<void, QuarantineFailed | Cause.UnknownError> => {
  if (process.platform === "darwin") return markOnMac(path)
  return process.platform === "win32" ? markOnWindows(path, source) : Effect.void
}
