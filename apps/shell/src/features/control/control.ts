/*
 * Waits in a forked fiber until agent control is on, then imports the server and runs it in a
 * scope of its own; a failure is logged and goes no further.
 */
import { Effect, Layer } from "effect"
import { Browser, type BrowserInterface } from "./browser-interface.ts"

const untilOn = ({ agentControlOn, onChange }: BrowserInterface) =>
  Effect.callback<void>((resume) => {
    const check = () => {
      if (agentControlOn()) resume(Effect.void)
    }
    const stop = onChange(check)
    // Runs after the listener is added, so control that is already on resumes at once.
    check()
    return Effect.sync(stop)
  })

/** Agent control, of which nothing is loaded before the user turns it on. */
export const controlLayer = Layer.effectDiscard(
  Effect.gen(function* () {
    yield* untilOn(yield* Browser)
    const { serveControl } = yield* Effect.promise(() => import("./serve-control.ts"))
    yield* serveControl
  }).pipe(
    Effect.scoped,
    Effect.tapCause((cause) => Effect.logError("Agent control failed", cause)),
    Effect.forkScoped,
  ),
)
