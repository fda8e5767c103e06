import type { Frame } from "@ferrune/engine"
import { callOf } from "@ferrune/platform/script-call"
import { Effect } from "effect"
import { GROUND_SCRIPT } from "./document-scripts.ts"

/** Settles once the frame's document has loaded, and with it what may give it a ground. */
export const isSeeThrough = (frame: Frame): Effect.Effect<boolean> =>
  frame.run(callOf(GROUND_SCRIPT, "lacksGround")).pipe(
    Effect.map((answer) => answer === true),
    // The document has gone.
    Effect.orElseSucceed(() => false),
  )
