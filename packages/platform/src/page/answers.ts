import { DevToolsError } from "../devtools.ts"

/** What a page that closed or moved on meanwhile no longer answers is no failure; anything else is logged. */
export const unlessGone = async <Result>(answer: Promise<Result>): Promise<Result | undefined> => {
  try {
    return await answer
  } catch (cause) {
    if (!(cause instanceof DevToolsError) || cause.failure === "TimedOut") console.error("A page did not answer", cause)
    return undefined
  }
}
