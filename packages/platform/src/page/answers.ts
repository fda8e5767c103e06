import { DevToolsError } from "../devtools.ts"

/** What a page no longer answers because it closed, moved on or hangs is no failure; anything else is logged. */
export const unlessGone = async <Result>(answer: Promise<Result>): Promise<Result | undefined> => {
  try {
    return await answer
  } catch (cause) {
    if (!(cause instanceof DevToolsError)) console.error("A page did not answer", cause)
    return undefined
  }
}
