import type { EngineCapabilities } from "@ferrune/engine"
import { findWidevine, type HostDocument, tryWidevine, type Windows } from "@ferrune/platform"
import { Effect, Fiber } from "effect"

const WIDEVINE_DEADLINE = "10 seconds"

const anyDocument = (windows: Windows) =>
  Effect.callback<HostDocument>((resume) => {
    const open = windows.all.find(({ host }) => host)?.host
    if (open) return resume(Effect.succeed(open))
    const stop = windows.on("opened", (host) => {
      stop()
      resume(Effect.succeed(host))
    })
    return Effect.sync(stop)
  })

/**
 * Gives what tells whether pages can play protected content. The start doesn't wait for it: Chromium takes the component in
 * before any page, and only a window's document can say whether it did.
 */
export const followWidevine = Effect.fnUntraced(function* (windows: Windows) {
  const folder = findWidevine(windows.chromium)
  let state: EngineCapabilities["widevine"] = folder === undefined ? "Unsupported" : "Pending"
  if (folder === undefined) return () => state

  const trial = yield* Effect.gen(function* () {
    const { session } = yield* anyDocument(windows)
    yield* Effect.tryPromise(() => tryWidevine(session))
    state = "Ready"
  }).pipe(Effect.forkScoped)
  yield* Fiber.join(trial).pipe(
    Effect.timeout(WIDEVINE_DEADLINE),
    Effect.matchEffect({
      onSuccess: () => Effect.logInfo("Widevine is ready", folder),
      onFailure: (cause) => Effect.logWarning("Widevine is not ready", cause),
    }),
    Effect.withSpan("ChromiumEngine.widevineReady"),
    Effect.forkScoped,
  )
  return () => state
})
