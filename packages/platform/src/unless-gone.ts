import { DevToolsError } from "./devtools.ts"

const isOurMistake = (cause: unknown): boolean =>
  !(cause instanceof DevToolsError) || cause.failure === "Refused" || cause.failure === "TooLarge"

/** What a page no longer answers because it closed, moved on or hangs is no failure; anything else is logged. */
export const unlessGone = async <Result>(answer: Promise<Result>): Promise<Result | undefined> => {
  try {
    return await answer
  } catch (cause) {
    if (isOurMistake(cause)) console.error("A page did not answer", cause)
    return undefined
  }
}
