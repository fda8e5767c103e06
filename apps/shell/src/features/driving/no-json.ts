import { fail } from "@ferrune/control"

/** Chromium's words for a value that holds itself, however far down. */
const IS_CIRCULAR = /circular structure|reference chain is too long/

/** For a script's result, with the engine's reason why it is no plain value. */
export const noJson = (reason: string) => {
  const why = IS_CIRCULAR.test(reason) ? "it refers to itself" : reason.split("\n")[0]
  return fail("PageError", `The script's result cannot be sent as JSON (${why}): return a plain value`)
}
