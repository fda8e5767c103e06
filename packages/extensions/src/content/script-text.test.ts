import { createContext, runInContext } from "node:vm"
import { expect, test } from "vitest"
import { asText, beforeFunction } from "./script-text.ts"

test("a script shares its names with the next one there, whichever way it came", () => {
  const world = createContext({ here: true })
  expect(runInContext(`(${beforeFunction("const first = 1 // the end")})`, world)).toBeTypeOf("function")
  runInContext("const second = first + 1", world)
  const third = 'var third = "\\"3\\"`"; function last() { return first + second + third.length } // "'
  runInContext(`if (here) { ${asText(third)} }`, world)
  expect(runInContext("last()", world)).toBe(7)
})
