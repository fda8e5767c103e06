import { setImmediate as pause } from "node:timers/promises"

/** What runs regular expressions of extensions in the main process. It is large, and few extensions have any. */
const load = () => import("@ferrune/platform/shared/expressions.ts")

export const loadExpressions = async () => (await load()).makeExpression

/** As extensions ask whether a rule may have an expression. */
export interface AskedRegex {
  readonly regex: string
  readonly isCaseSensitive?: boolean
  readonly requireCapturing?: boolean
}

/** Why rules can't have these. A blocker has a thousand, and others have their turn in between. */
export const regexProblems = async (
  asked: ReadonlyArray<AskedRegex>,
): Promise<ReadonlyArray<"syntaxError" | "memoryLimitExceeded" | undefined>> => {
  if (asked.length === 0) return []
  const { ruleProblem } = await load()
  const problems: Array<ReturnType<typeof ruleProblem>> = []
  for (const { regex, isCaseSensitive = true, requireCapturing = false } of asked) {
    problems.push(ruleProblem(regex, isCaseSensitive, requireCapturing))
    await pause()
  }
  return problems
}
