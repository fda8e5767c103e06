import type { TillEnvironment, TillRandom } from "../environment.ts"

const bytesOf = (random: TillRandom | undefined, count: number): ReadonlyArray<number> => {
  const bytes = new Uint8Array(count)
  try {
    if (random !== undefined) return [...random.getRandomValues(bytes)]
  } catch {
    // A page without a secure context refuses; identifiers must only differ.
  }
  return Array.from(bytes, () => Math.floor(Math.random() * 256))
}

/** "tk_4f2k9x1b0c" */
export const newId = (prefix: string, random: TillRandom | undefined): string =>
  `${prefix}_${bytesOf(random, 8)
    .map((byte) => byte.toString(36))
    .join("")
    .slice(0, 10)}`

export const randomCharacters = (count: number, random: TillRandom | undefined): string =>
  bytesOf(random, count)
    .map((byte) => (byte % 36).toString(36))
    .join("")

const TERMINAL_KEY = "vq-terminal"

/** Tells this till from the shop's others, for as long as the browser remembers. */
export const terminalOf = ({ localStorage, crypto }: Pick<TillEnvironment, "localStorage" | "crypto">): string => {
  try {
    const known = localStorage.getItem(TERMINAL_KEY)
    if (known) return known
    const made = `T-${randomCharacters(6, crypto).toUpperCase()}`
    localStorage.setItem(TERMINAL_KEY, made)
    return made
  } catch {
    return "T-web"
  }
}
