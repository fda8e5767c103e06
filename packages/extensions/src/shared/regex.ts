/** What another engine for regular expressions, the one of extensions, doesn't know. */
const UNKNOWN_THERE = /\(\?(?:[=!]|<[=!])|\\[1-9]|\\k</

export const regexProblem = (regex: string): "syntaxError" | undefined => {
  try {
    new RegExp(regex)
    return UNKNOWN_THERE.test(regex.replace(/\\\\/g, "")) ? "syntaxError" : undefined
  } catch {
    return "syntaxError"
  }
}
