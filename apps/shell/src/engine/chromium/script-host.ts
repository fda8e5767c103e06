/*
 * Opens script hosts for automation and presents each as a Page whose scripts can call back into
 * the program. A call from a script goes through `answer` to the caller's effect, and its result
 * travels back as a promise; console messages are translated and handed to onConsole. Host and
 * running calls are bound to the caller's scope, which closes the one and interrupts the others.
 */
import { type Automation, type ConsoleMessage, type Page, type PageEvent, ScriptFailed } from "@ferrune/engine"
import { ScriptHost } from "@ferrune/platform"
import { Effect, FiberSet, Stream } from "effect"
import type { ChromiumPlatform } from "./chromium-platform.ts"
import { neutralPage } from "./neutral-page.ts"

/**
 * Levels that are not listed here are reported as "info".
 */
const LEVELS: Record<string, ConsoleMessage["level"]> = { debug: "debug", warning: "warning", error: "error" }

const pageOf = (host: ScriptHost): Page => {
  const run = (code: string) =>
    Effect.tryPromise({ try: () => host.run(code), catch: (cause) => new ScriptFailed({ cause }) })
  return {
    ...neutralPage("A script host"),
    id: host.id,
    events: Stream.fromEffect(Effect.promise(() => host.closed.then((): PageEvent => ({ _tag: "Destroyed" })))),
    isDestroyed: () => host.isClosed,
    close: () => host.close(),
    run,
    runIsolated: (_world, code) => run(code),
  }
}

/** Scripts get an answer to whatever they call, also to what no host can know. */
export const makeScriptHosts = ({ pages, chromium }: ChromiumPlatform["Service"]): Automation["createScriptHost"] =>
  Effect.fnUntraced(function* (call, onConsole) {
    const run = yield* FiberSet.makeRuntimePromise<never>()
    // A tag that is no string gets an "Invalid" result instead of a rejection, so the script
    // receives a value that it can inspect.
    const answer = async (tag: unknown, payload: unknown): Promise<unknown> => {
      if (typeof tag === "string") return run(call(tag, payload))
      return { ok: false, reason: "Invalid", message: `vesk has no ${tag}` }
    }
    const open = () =>
      ScriptHost.open(pages, chromium.devtools, {
        call: answer,
        onConsole: ({ level, message }) => onConsole({ level: LEVELS[level] ?? "info", message }),
      })
    // On a busy machine it opens slowly, and a caller that gives up doesn't wait for that.
    const opening = yield* Effect.acquireRelease(Effect.sync(open), (begun) =>
      Effect.sync(
        () =>
          void begun.then(
            (host) => host.close(),
            () => {},
          ),
      ),
    )
    // The wait comes after the acquisition, which merely starts the opening. A caller interrupted
    // here therefore leaves at once, and the release closes the host whenever it does open.
    return { page: pageOf(yield* Effect.promise(() => opening)) }
  })
