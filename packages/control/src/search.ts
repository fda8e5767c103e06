import { runInNewContext } from "node:vm"

/** Backtracking can take an expression years; the whole browser waits for it. */
const MATCH_TIMEOUT_MS = 200

interface Pattern {
  readonly source: string
  readonly flags: string
}

const patternOf = (find: string): Pattern | undefined => {
  const [, source, flags] = /^\/(.+)\/([a-z]*)$/s.exec(find) ?? []
  return source === undefined || flags === undefined ? undefined : { source, flags }
}

/** Why a search written as an expression between slashes is none. */
export const patternProblem = (find: string): string | undefined => {
  const pattern = patternOf(find)
  if (pattern === undefined) return undefined
  try {
    new RegExp(pattern.source, pattern.flags)
    return undefined
  } catch (cause) {
    return `${find} is not a valid regex: ${cause instanceof Error ? cause.message : cause}`
  }
}

const testLines = ({ source, flags }: Pattern, lines: ReadonlyArray<string>): ReadonlyArray<string> | "TooSlow" => {
  try {
    const kept = runInNewContext(
      "const pattern = new RegExp(source, flags); lines.map((line) => line.search(pattern) !== -1)",
      { source, flags, lines },
      { timeout: MATCH_TIMEOUT_MS },
    ) as ReadonlyArray<boolean>
    return lines.filter((_, index) => kept[index])
  } catch (cause) {
    // It is an error of the other context, not one of ours.
    const isTimeout = (cause as { readonly code?: string }).code === "ERR_SCRIPT_EXECUTION_TIMEOUT"
    return isTimeout ? "TooSlow" : []
  }
}

/** The lines that contain the text, in any letter case, or that match the /expression/. */
export const matchingLines = (lines: ReadonlyArray<string>, find: string): ReadonlyArray<string> | "TooSlow" => {
  const pattern = patternOf(find)
  if (pattern !== undefined) return testLines(pattern, lines)
  const text = find.toLowerCase()
  return lines.filter((line) => line.toLowerCase().includes(text))
}
