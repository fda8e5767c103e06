/*
 * Tells whether a newer build exists for the installation that the running program belongs to. The
 * path of the program gives the channel folder and the current build; outside such a folder the
 * answer is an empty text. A launcher that mentions `--download-update` is run and prints the
 * number itself. Otherwise the feed folder is read, and its line counts only with a valid
 * signature.
 */
import { createPublicKey, verify } from "node:crypto"
import { readFile } from "node:fs/promises"
import { isAbsolute, join } from "node:path"
import { Effect } from "effect"
import { runTool } from "./run-tool.ts"

const CHANNELS = ["ferrune-browser-preview", "ferrune-browser-user-stable", "ferrune-browser-user-beta"]
const BUILD = /^\d{14}$/
const LATEST = /^ferrune-linux-x64 (\d{14}) [\da-f]{64}\n$/
const PIN = /^pin='([A-Za-z\d+/=]+)'$/m
const DOWNLOAD_PATIENCE_MS = 270_000

interface Installation {
  readonly folder: string
  readonly build: string
}

/** The installation in the user's own folder that this program runs from, if it does. */
const installationOf = (home: string, program: string): Installation | undefined => {
  for (const channel of CHANNELS) {
    const folder = join(home, ".local", "opt", channel)
    // The closing slash keeps a sibling folder such as `builds-old` from matching. What follows it
    // is cut at the next slash, so `20260101000000/browser` gives `20260101000000`.
    const builds = `${join(folder, "builds")}/`
    const [build = ""] = program.startsWith(builds) ? program.slice(builds.length).split("/", 1) : []
    if (BUILD.test(build)) return { folder, build }
  }
  return undefined
}

const signedBuild = async (launcher: string, feed: string): Promise<string> => {
  const [latest, signature] = await Promise.all([readFile(join(feed, "latest")), readFile(join(feed, "latest.sig"))])
  const [, pin] = PIN.exec(launcher) ?? []
  const [, build] = LATEST.exec(latest.toString("latin1")) ?? []
  const key = pin && createPublicKey({ key: Buffer.from(pin, "base64"), format: "der", type: "spki" })
  // The key comes from the launcher, not from the feed, and the signature is checked over the raw
  // bytes that the build number was read from.
  if (!key || build === undefined || key.asymmetricKeyType !== "ed25519" || !verify(null, latest, key, signature)) {
    throw new Error("Invalid signature")
  }
  return build
}

const lookFor = Effect.fnUntraced(function* ({ folder, build }: Installation) {
  const read = (name: string) => Effect.tryPromise(() => readFile(join(folder, name), "utf8"))
  const launcher = yield* read("launcher")
  if (launcher.includes("--download-update")) {
    const newest = yield* runTool(join(folder, "launcher"), ["--download-update"], DOWNLOAD_PATIENCE_MS)
    // Both numbers have 14 digits, so comparing them as text orders them as numbers would.
    return BUILD.test(newest) && newest > build ? newest : ""
  }
  const feed = (yield* read("feed")).trim()
  if (!isAbsolute(feed)) return ""
  const newest = yield* Effect.tryPromise(() => signedBuild(launcher, feed))
  return newest > build ? newest : ""
})

/** Finds the number of a newer build for an installation in the user's folder. Calls meanwhile get the same answer. */
export const makeLocalUpdate = (home: string, program: string) => {
  const installation = installationOf(home, program)
  let running: Promise<string> | undefined
  const look = (found: Installation) => {
    // Callers during a lookup share its promise, and its failure too. Clearing it at the end lets
    // the next call look afresh.
    running ??= Effect.runPromise(lookFor(found)).finally(() => {
      running = undefined
    })
    return running
  }
  return installation === undefined ? Effect.succeed("") : Effect.tryPromise(() => look(installation))
}
