/*
 * Runs the produced texts in fresh `node:vm` contexts, to see that top-level names stay shared.
 */
import { createContext, runInContext } from "node:vm"
import { expect, test } from "vitest"
import { asText, beforeFunction } from "./script-text.ts"

test("a script shares its names with the next one there, whichever way it came", () => {
  const world = createContext({ here: true })
  expect(runInContext(`(${beforeFunction("const first = 1 // the end")})`, world)).toBeTypeOf("function")
  runInContext("const second = first + 1", world)
  // Quotes, a backtick and a comment at the end would break careless quoting. `third` holds four
  // characters, so `last` gives 1 + 2 + 4.
  const third = 'var third = "\\"3\\"`"; function last() { return first + second + third.length } // "'
  runInContext(`if (here) { ${asText([third])} }`, world)
  expect(runInContext("last()", world)).toBe(7)
})

test("several scripts share all their names, and one that fails keeps the next from nothing", () => {
  const failed: Array<() => void> = []
  // Collects the rethrown errors instead of running them.
  const world = createContext({ queueMicrotask: (run: () => void) => failed.push(run) })
  const scripts = [
    "const first = 1 // the end",
    "var second = first + 1; throw new Error('broken')",
    "var third = second + 1",
  ]
  runInContext(asText(scripts), world)
  // `second` was already 2 when its script threw.
  expect(runInContext("third", world)).toBe(3)
  expect(failed).toHaveLength(1)
  expect(failed[0]).toThrow("broken")
})
