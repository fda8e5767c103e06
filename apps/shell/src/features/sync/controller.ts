/*
 * Guards the sync status and lets one request through at a time. The module that does the work is
 * loaded on first use, or at the start if this device already takes part. Each change goes through
 * publish, which merges it into the shared status and passes the whole on; a failure is turned
 * into a message and a fresh look at the disk.
 */
import type { SyncRequest, SyncStatus } from "@ferrune/protocol"
import { Cause, Effect } from "effect"
import type { SyncedBrowser } from "./exchange.ts"
import { configured } from "./files.ts"
import { Refusal } from "./problem.ts"
import { SyncHost } from "./sync-host.ts"

const GENERAL_PROBLEM =
  "Synchronisation impossible. Vérifiez le dossier, les fichiers téléchargés et le trousseau système."

const PROBLEMS: Readonly<Record<SyncRequest["_tag"], string>> = {
  Create: "Création impossible. Vérifiez le dossier, les droits d’écriture et le trousseau système.",
  Join: "Connexion impossible. Vérifiez la phrase secrète et le dossier contenant « Vesk Sync ».",
  Now: GENERAL_PROBLEM,
  Disconnect: GENERAL_PROBLEM,
}

export const OFF: SyncStatus = { connected: false, busy: false, lastSync: null, problem: null }

interface SyncOptions extends SyncedBrowser {
  readonly publish: (status: SyncStatus) => void
}

export type Sync = (request: SyncRequest) => Effect.Effect<void>

/**
 * Gives the log a refusal's own text, but of another error only its code or name, such as
 * "ENOENT", because a message from the file system can contain paths.
 */
const reasonOf = (error: unknown): string => {
  if (error instanceof Refusal) return error.message
  return error instanceof Error ? ((error as NodeJS.ErrnoException).code ?? error.name) : "unknown"
}

const makeController = Effect.fnUntraced(function* (host: SyncHost, options: SyncOptions) {
  const { root, available } = options
  // Cached, so the losses are looked for once and later requests share the same exchange.
  const carryingOut = yield* Effect.cached(
    Effect.flatMap(
      Effect.promise(() => import("./carrying-out.ts")),
      (module) => module.carryingOut(host, options, publish),
    ),
  )
  // Read from disk at each use. If it can't be told, the device counts as configured.
  const isConfigured = Effect.promise(() => configured(root).catch(() => true))
  let status = OFF

  const publish = (change: Partial<SyncStatus>) => {
    status = { ...status, ...change }
    const dropbox = host.dropbox()?.mode
    options.publish({ ...status, ...(dropbox && { dropbox }) })
  }

  const report = Effect.fnUntraced(function* ({ _tag }: SyncRequest, cause: Cause.Cause<never>) {
    yield* Effect.logWarning(`Sync failed: ${reasonOf(Cause.squash(cause))}`)
    // A setup can fail before or after this device was configured, so the disk decides. Only if it
    // isn't connected does the message for the particular request apply.
    const connected = yield* isConfigured
    publish({ connected, problem: connected ? GENERAL_PROBLEM : PROBLEMS[_tag] })
  })

  publish({ connected: yield* isConfigured })
  // It notes what damaged files lost, which must come before they are written anew.
  if (status.connected) yield* Effect.exit(carryingOut)

  return Effect.fnUntraced(function* (request: SyncRequest) {
    const setsUp = "passphrase" in request
    // A setup needs a device that isn't connected, the other requests one that is. "Now" while
    // disconnected compares false with false and is dropped.
    if (!available() || status.busy || setsUp === status.connected) return
    // Set before the first wait, so that a second request already finds it busy.
    publish({ busy: true, problem: null })
    const carryOut = Effect.flatMap(carryingOut, (run) => run(request))
    yield* Effect.catchCause(carryOut, (cause) => report(request, cause))
    publish({ busy: false })
  })
})

/** Runs one request at a time; one that comes meanwhile is dropped. */
export const makeSync = Effect.fnUntraced(function* (options: SyncOptions): Effect.fn.Return<Sync> {
  const host = yield* SyncHost
  return host === undefined ? () => Effect.void : yield* makeController(host, options)
})
