import { RE2JS } from "re2js"
import { lengthOf } from "./expression-text.ts"

/** A regular expression in the syntax that extensions have in Chromium. */
export interface Expression {
  readonly test: (text: string) => boolean
  /** Where it first fits, and what its groups hold there: the first is the whole. */
  readonly find: (text: string) => { readonly index: number; readonly groups: ReadonlyArray<string> } | undefined
}

/** Longer ones take long to compile. Chromium's limit for rules is far below it. */
const MOST_SIGNS = 1000

const compile = (source: string, isStrict: boolean): RE2JS => {
  if (lengthOf(source) > MOST_SIGNS) throw new Error("The regular expression is too large")
  return RE2JS.compile(source, isStrict ? 0 : RE2JS.CASE_INSENSITIVE)
}

/**
 * For expressions of others, which `RegExp` may run for years over a text that was made for it: these take a time that only grows
 * with the text. Fails for what is none. The engine is large, so whoever needs it imports it then.
 */
export const makeExpression = (source: string, isStrict: boolean): Expression => {
  const compiled = compile(source, isStrict)
  return {
    test: (text) => compiled.test(text),
    find: (text) => {
      const matcher = compiled.matcher(text)
      if (!matcher.find()) return undefined
      const groups = Array.from({ length: matcher.groupCount() + 1 }, (_, group) => matcher.group(group) ?? "")
      return { index: matcher.start(), groups }
    },
  }
}

const CAPTURE = 3
const EMPTY = 4
const FAIL = 5
const MATCH = 6
const RUNE = 8

interface Step {
  readonly op: number
  readonly out: number
  readonly arg: number
  readonly runes: ArrayLike<number>
}

/** Chromium's engine tries one range of letters after the other, and capital letters with the small ones. */
const rangesOf = (runes: ArrayLike<number>): number => {
  const signs = Array<string>(256).fill(" ")
  for (let at = 0; at < runes.length; at += 2) signs.fill("x", runes[at], (runes[at + 1] ?? 0) + 1)
  const text = signs.slice(0, 256).join("")
  const isFolded = text.slice(65, 91) === text.slice(97, 123)
  return [...text.matchAll(/x+/g)].filter(({ index, 0: { length } }) => !isFolded || index < 65 || index + length > 91)
    .length
}

const costOf = ({ op, arg, runes }: Step, hasGroups: boolean): number => {
  if (op === FAIL || op === MATCH) return 0
  if (op === CAPTURE) return hasGroups && arg > 1 ? 1 : 0
  return op < RUNE || runes.length < 3 ? 1 : 2 * rangesOf(runes) - 1
}

/** What Chromium has room for in a rule's two kilobytes. */
const MOST_STEPS = 113

/** Why Chromium would take no rule with this expression, in its own words. */
export const ruleProblem = (
  source: string,
  isStrict: boolean,
  hasGroups: boolean,
): "syntaxError" | "memoryLimitExceeded" | undefined => {
  if (lengthOf(source) > MOST_SIGNS) return "memoryLimitExceeded"
  try {
    const steps: ReadonlyArray<Step> = compile(source, isStrict).re2Input.prog.inst
    let size = steps.reduce((sum, step) => sum + costOf(step, hasGroups), 0)
    // Plain text at the start is compared before anything else and takes no room.
    let start = source.startsWith("^") ? steps.find(({ op }) => op === EMPTY) : undefined
    for (; start?.op === EMPTY || start?.runes.length === 1; start = steps[start.out]) size--
    return size > MOST_STEPS ? "memoryLimitExceeded" : undefined
  } catch {
    return "syntaxError"
  }
}
