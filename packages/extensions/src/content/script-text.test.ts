import { createContext, runInContext } from "node:vm"
import { expect, test } from "vitest"
import { asText, beforeFunction, onlyWhere } from "./script-text.ts"

test("a script shares its names with the next one there, whichever way it came", () => {
  const world = createContext({ here: true })
  expect(runInContext(`(${beforeFunction("const first = 1 // the end")})`, world)).toBeTypeOf("function")
  expect(runInContext(onlyWhere("here", "const second = first + 1; second"), world)).toBe(2)
  const third = 'var third = "\\"3\\"`"; function last() { return first + second + third.length } // "'
  runInContext(`if (here) { ${asText(third)} }`, world)
  expect(runInContext("last()", world)).toBe(7)
})

test("a script runs only where its mark is, and is as strict as it says", () => {
  const kindOfThis = "(function () { return typeof this })()"
  const strict = `/* one ** / */ // two\n 'use strict'; ${kindOfThis}`
  const marked = createContext({ here: true })
  expect(runInContext(onlyWhere("here", strict), marked)).toBe("undefined")
  expect(runInContext(onlyWhere("here", `0; ${strict}`), marked)).toBe("object")
  const other = createContext({})
  expect(() => runInContext(onlyWhere("here", "globalThis.told = 1"), other)).toThrow()
  expect(other).toEqual({})
})
