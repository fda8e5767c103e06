/*
 * Turns one sync request into work on the vault. The outer effect looks for losses and builds the
 * exchange once; the function it returns then resumes, disconnects or connects, and publishes the
 * outcome.
 */
import type { SyncRequest, SyncStatus } from "@ferrune/protocol"
import { Clock, Effect } from "effect"
import { OFF } from "./controller.ts"
import { makeExchange, type SyncedBrowser } from "./exchange.ts"
import { findLosses } from "./losses.ts"
import { refuse } from "./problem.ts"
import type { SyncHost } from "./sync-host.ts"
import { connect, disconnect, type ExchangeSession, resume } from "./vault.ts"

type SetUp = Extract<SyncRequest, { readonly passphrase: string }>

/** Does what was asked, and tells what became of the connection. */
export const carryingOut = Effect.fnUntraced(function* (
  host: SyncHost,
  browser: SyncedBrowser,
  publish: (change: Partial<SyncStatus>) => void,
) {
  const { root, available } = browser
  const exchange = makeExchange(browser, yield* findLosses(browser))

  // A rejected promise becomes a defect here, which the controller catches as a cause. An exchange
  // that answers false ended early, so no time of a last sync is published.
  const exchangeWith = Effect.fnUntraced(function* (open: () => Promise<ExchangeSession>) {
    if (!(yield* exchange(yield* Effect.promise(open)))) return
    publish({ connected: true, lastSync: yield* Clock.currentTimeMillis })
  })

  const parentFor = async ({ _tag, dropbox }: SetUp, signal: AbortSignal) => {
    if (!dropbox) return host.choose(_tag === "Create", signal)
    // Looked up again at the moment of the request: if Create was asked but the folder now allows
    // only Join, the setup is refused.
    const found = host.dropbox()
    return found?.mode === _tag ? found.parent : refuse("Invalid setup")
  }

  return Effect.fnUntraced(function* (request: SyncRequest) {
    if (request._tag === "Now") return yield* exchangeWith(() => resume(root, host))
    if (request._tag === "Disconnect") {
      yield* Effect.promise(() => disconnect(root))
      return publish(OFF)
    }
    const parent = yield* Effect.promise((signal) => parentFor(request, signal))
    // Choosing a folder can take long, so the browser is asked again whether it is still
    // available.
    if (parent === undefined || !available()) return
    yield* exchangeWith(() => connect(root, host, parent, request.passphrase, request._tag === "Create"))
  })
})
