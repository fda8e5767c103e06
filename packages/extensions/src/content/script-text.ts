/**
 * The text of a function to call on an object, with a whole script before it. Chromium puts parentheses around it and runs that
 * in the object's world, where the script's names are then as global as any script's. It is never strict as a whole.
 */
export const beforeFunction = (script: string): string => `0);${script}\n;(() => {}`

const [BEFORE, AFTER] = ["() => {\n", "\n}"]

/**
 * Runs scripts as one text: so they share their names with each other and with what runs there later, and cost little where they
 * aren't meant. After one that fails the next goes on. As the text of a function a script needs no quotes, which would make a
 * large one half as long again.
 */
export const asText = (scripts: ReadonlyArray<string>): string => `{
  const texts = [${scripts.map((script) => `${BEFORE}${script}${AFTER}`)}]
    .map((script) => String(script).slice(${BEFORE.length}, -${AFTER.length}))
  for (globalThis.ferruneFile = 0; ferruneFile < texts.length; ferruneFile++)
    try { (0, eval)(texts.slice(ferruneFile).join("\\n;ferruneFile++;\\n")) }
    catch (cause) { queueMicrotask(() => { throw cause }) }
}`
