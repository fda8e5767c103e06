import { RE2JS } from "re2js"

/** A regular expression in the syntax that extensions have in Chromium. */
export interface Expression {
  readonly test: (text: string) => boolean
  /** Where it first fits, and what its groups hold there: the first is the whole. */
  readonly find: (text: string) => { readonly index: number; readonly groups: ReadonlyArray<string> } | undefined
}

/**
 * For expressions of others, which `RegExp` may run for years over a text that was made for it: these take a time that only grows with the
 * text. Fails for what is none. The engine is large, so whoever needs it imports it then.
 */
export const makeExpression = (source: string, isStrict: boolean): Expression => {
  const compiled = RE2JS.compile(source, isStrict ? 0 : RE2JS.CASE_INSENSITIVE)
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
