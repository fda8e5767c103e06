import type { HeldKey } from "../../shared/keyboard/pressed-key.ts"

/**
 * An accent whose dead key went down in a document that has lost the keyboard since. Chromium no longer puts it on the next letter.
 */

declare const navigator: {
  readonly keyboard?: { readonly getLayoutMap: () => Promise<ReadonlyMap<string, string>> }
}

/** By the sign that Chromium gives for the dead key. */
const COMBINING: Readonly<Record<string, string>> = {
  "`": "\u0300",
  "'": "\u0301",
  "^": "\u0302",
  "~": "\u0303",
  "¨": "\u0308",
}

let accent: string | undefined

/** Chromium tells only what a key is without Shift and AltGraph. */
export const keepAccent = async ({ code, shift }: HeldKey): Promise<void> => {
  const layout = shift ? undefined : await navigator.keyboard?.getLayoutMap().catch(() => undefined)
  accent = COMBINING[layout?.get(code) ?? ""]
}

export const dropAccent = (): void => {
  accent = undefined
}

/** The letter with the accent that it lacks. One that Chromium has put together is whole. */
export const completed = (letter: string): string => {
  const whole = accent && (letter + accent).normalize("NFC")
  accent = undefined
  return whole && [...whole].length === 1 ? whole : letter
}
