/** Only comments and spaces may come before it. */
const IS_STRICT = /^(?:\s|\/\/.*[\n\r\u2028\u2029]|\/\*(?:[^*]|\*(?!\/))*\*\/)*(["'])use strict\1/

const onlyIf = (condition: string, script: string): string =>
  `${IS_STRICT.test(script) ? '"use strict";' : ""}if (!(${condition})) throw "The document is gone";${script}`

/**
 * Chromium gives the last value only of a script that goes to a world by its number, and a page's own world may have that by
 * now: then nothing of the script runs. The page could replace `globalThis`, but not `this`.
 */
export const onlyWhere = (mark: string, script: string): string => onlyIf(`this["${mark}"]`, script)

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
