/*
 * Creates the engine's session for a profile on top of a native session, and ties it to the
 * caller's scope. The native session is chosen by partition name, then gets its handlers and
 * extensions, and is finally recorded under the new session so that nativeSession can find it
 * again. Operations on stored data and requests turn rejected promises into SessionFailed. When
 * the scope closes, the native session is forgotten.
 */
import { type Session, SessionFailed, type SessionHandlers, type SessionOptions } from "@ferrune/engine"
import type { NativeSession } from "@ferrune/platform"
import { Effect, FiberSet } from "effect"
import { cookiesForUrl } from "../cookies.ts"
import { makeSessionExtensions } from "../extensions/session-extensions.ts"
import type { ChromiumPlatform } from "./chromium-platform.ts"
import { partitionOf } from "./partition.ts"
import { sessionHooks } from "./session-hooks.ts"

const CLOSES_WITHIN = "2 seconds"

/**
 * Keyed weakly, so an entry does not keep a session alive that nobody else holds.
 */
const natives = new WeakMap<Session, NativeSession>()

/** A session of another engine is a mistake of the caller. */
export const nativeSession = (session: Session): NativeSession => {
  const native = natives.get(session)
  if (native === undefined) throw new Error("This is not one of the engine's sessions")
  return native
}

/**
 * The signal is aborted when the effect is interrupted; only operations that take it can be
 * stopped that way.
 */
const attempt = <Result>(run: (signal: AbortSignal) => Promise<Result>): Effect.Effect<Result, SessionFailed> =>
  Effect.tryPromise({ try: run, catch: (cause) => new SessionFailed({ cause }) })

const sessionOf = (
  native: NativeSession,
  { profile }: SessionOptions,
  extensions: ChromiumPlatform["Service"]["extensions"],
): Omit<Session, "extensions" | "ready"> => ({
  profile,
  clearData: (origin) => attempt(() => native.clearData(origin)),
  clearSiteData: attempt(async () => void (await Promise.all([native.clearData(), extensions.clearCookies()]))),
  clearCache: attempt(() => extensions.clearCache()),
  setCookie: (cookie) => attempt(() => native.setCookie(cookie)),
  // Reads all cookies of the native session and picks those for the address afterwards.
  cookiesFor: (url) =>
    Effect.map(
      attempt(() => native.cookies()),
      (cookies) => cookiesForUrl(cookies, url),
    ),
  download: (url, request) => void native.download(url, request),
  fetch: (url, options = {}) =>
    attempt((interrupted) => {
      // Either signal stops the fetch: the caller's own or the interruption of the effect. Without
      // one from the caller, the interruption alone counts.
      const signal = options.signal ? AbortSignal.any([options.signal, interrupted]) : interrupted
      return native.fetch(url, { ...options, signal })
    }),
})

/** The session of one profile, until the caller's scope closes. What it held in memory alone is gone then. */
export const createSession = (platform: ChromiumPlatform["Service"]) =>
  Effect.fn("ChromiumEngine.createSession")(function* (options: SessionOptions, handlers: SessionHandlers) {
    const { sessions } = platform
    const run = yield* FiberSet.makeRuntimePromise()
    const native = sessions.from(partitionOf(options))
    native.handlers = sessionHooks(handlers, run)
    const { extensions, ready } = yield* makeSessionExtensions(platform, native, options, handlers, run)
    const session = {
      ...sessionOf(native, options, platform.extensions),
      extensions,
      ready,
      permissionsChanged: () => sessions.questions.review(native.partition),
    }
    natives.set(session, native)
    // Finalizers run in reverse order, so the session is forgotten before the fibers behind `run`
    // are interrupted. A failure or a wait beyond the time limit is only logged and doesn't hold
    // up the closing of the scope.
    yield* Effect.addFinalizer(() =>
      attempt(() => sessions.forget(native)).pipe(
        Effect.timeout(CLOSES_WITHIN),
        Effect.catch((cause) => Effect.logWarning("A session was not cleared at its end", cause)),
      ),
    )
    return session
  })
