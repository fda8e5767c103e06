import type { Desktop } from "@ferrune/engine"
import type { Application } from "@ferrune/platform"
import { Effect } from "effect"
import { quitIsAsked } from "./quit-state.ts"

const HOLD_MS = 2_000

type QuitProtocol = Pick<Desktop["Service"], "guardQuit" | "beforeQuit" | "willQuit" | "holdQuit" | "quit">

/** Who is asked before the application ends, who hears of it, and what it still waits for. */
export const makeQuitProtocol = (application: Application, startDeadline: () => void): QuitProtocol => {
  const guards: Array<() => boolean> = []
  const holds: Array<Effect.Effect<unknown>> = []
  let released = false
  const quit = () => void application.quit()

  // First of all: later listeners must know whether the quit goes on.
  application.on("beforeQuit", (attempt) => {
    if (quitIsAsked() && !guards.every((guard) => guard())) attempt.cancel()
    else startDeadline()
  })
  application.on("willQuit", (attempt) => {
    if (released || holds.length === 0) return
    released = true
    attempt.cancel()
    const held = Promise.all(holds.map((work) => Effect.runPromiseExit(work)))
    const limit = new Promise((resolve) => setTimeout(resolve, HOLD_MS))
    void Promise.race([held, limit]).then(quit)
  })

  return {
    guardQuit: (guard) => void guards.push(guard),
    beforeQuit: (listener) => void application.on("beforeQuit", listener),
    willQuit: (listener) => void application.on("willQuit", listener),
    holdQuit: (work) => void holds.push(work),
    quit,
  }
}
