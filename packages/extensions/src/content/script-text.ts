import { ownGlobalText } from "@ferrune/platform/shared/own-global.ts"
import { declaredNames } from "./declared-names.ts"

/**
 * The text of a function to call on an object, with a whole script before it. Chromium puts parentheses around it and runs that
 * in the object's world, where the script's names are then as global as any script's. It is never strict as a whole.
 */
export const beforeFunction = (script: string): string => `0);${script}\n;(() => {}`

const accessTo = (name: string): string =>
  `get ${name}() { return ${name} }, set ${name}(ferruneValue) { ${name} = ferruneValue }`

/**
 * The script, and before it a way to those of its names that stay within the code around it. One that declares anything isn't strict
 * as a whole, or its variables would stay there too.
 */
const withAccess = (script: string, areVariablesGlobal: boolean): string => {
  const { variables, constants } = declaredNames(script)
  if (variables.length + constants.length === 0) return script
  const names = areVariablesGlobal ? constants : [...variables, ...constants]
  return `ferruneNames = { ${names.map(accessTo)} };\n${script}`
}

/** Runs one and shares its names. What the world has already stays as it is: others read it there. */
const sharing = (run: string): string => `
  try { ${run} }
  catch (cause) { queueMicrotask(() => { throw cause }) }
  for (const [name, access] of Object.entries(Object.getOwnPropertyDescriptors(ferruneNames)))
    if (!Object.hasOwn(globalThis, name)) Reflect.defineProperty(globalThis, name, access)`

const [BEFORE, AFTER] = ["() => {\n", "\n}"]

/**
 * Runs scripts that share their names with each other and with what runs there later, and cost little where they aren't meant. After
 * one that fails the next goes on. As the text of a function a script needs no quotes, which would make a large one half as long again.
 */
export const asText = (scripts: ReadonlyArray<string>): string => `{
  const texts = [${scripts.map((script) => `${BEFORE}${withAccess(script, true)}${AFTER}`)}]
  for (const text of texts) {
    globalThis.ferruneNames = {}
    ${sharing(`(0, eval)(String(text).slice(${BEFORE.length}, -${AFTER.length}))`)}
  }
}`

/** The same for a page's own world, where the page may forbid `eval`. */
export const asFunctions = (scripts: ReadonlyArray<string>): string =>
  scripts
    .map((script) => {
      const { variables } = declaredNames(script)
      // What another has declared keeps its value when it is declared again.
      const run = `((${variables}) => {\n${withAccess(script, false)}\n})(${variables.map(ownGlobalText)})`
      return `{ let ferruneNames = {}; ${sharing(run)} }`
    })
    .join("\n")
