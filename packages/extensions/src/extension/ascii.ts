import { Script } from "node:vm"

/** As it can stand in a text of JavaScript or JSON. */
export const escaped = (unit: string): string => `\\u${unit.charCodeAt(0).toString(16).padStart(4, "0")}`

export const NO_SCRIPT = `throw new SyntaxError("The file is no script")`

/** One that isn't could end the function that it stands in, and go on in pages that it isn't meant for. */
export const isScript = (code: string): boolean => {
  try {
    return Boolean(new Script(code))
  } catch {
    return false
  }
}

/**
 * The same script in ASCII. A single other character makes Chromium take three times as long over the whole text, for each frame
 * again. Left as it is where an escape could mean something else: after a backslash, outside of texts, and for who reads raw ones.
 */
export const inAscii = (code: string): string => {
  if (!/[^\0-\x7f]/.test(code) || /\braw\b/.test(code)) return code
  const plain = code.replace(/(?<!\\)(\\*)([^\0-\x7f])/g, (found: string, slashes: string, unit: string) =>
    slashes.length % 2 === 0 ? `${slashes}${escaped(unit)}` : found,
  )
  return isScript(plain) ? plain : code
}
