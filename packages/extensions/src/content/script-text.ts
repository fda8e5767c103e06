/**
 * The text of a function to call on an object, with a whole script before it. Chromium puts parentheses around it and runs that
 * in the object's world, where the script's names are then as global as any script's. It is never strict as a whole.
 */
export const beforeFunction = (script: string): string => `0);${script}\n;(() => {}`

const [BEFORE, AFTER] = ["() => {\n", "\n}"]

/**
 * Runs a script as one text: so it shares its names with what runs there later, and costs little where it isn't meant. As the
 * text of a function it needs no quotes, which would make a large script half as long again.
 */
export const asText = (script: string): string =>
  `(0, eval)(String(${BEFORE}${script}${AFTER}).slice(${BEFORE.length}, -${AFTER.length}))`
