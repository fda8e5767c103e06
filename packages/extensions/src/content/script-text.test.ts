import { createContext, runInContext } from "node:vm"
import { expect, test } from "vitest"
import { asFunctions, asText, beforeFunction } from "./script-text.ts"

test("a script shares its names with the next one there, whichever way it came", () => {
  const world = createContext({ here: true })
  expect(runInContext(`(${beforeFunction("const first = 1 // the end")})`, world)).toBeTypeOf("function")
  runInContext("const second = first + 1", world)
  const third = 'var third = "\\"3\\"`"; function last() { return first + second + third.length } // "'
  runInContext(`if (here) { ${asText([third])} }`, world)
  expect(runInContext("last()", world)).toBe(7)
})

const LIBRARY = `"use strict"
  const { deep: [constant] } = { deep: [1] }
  let changing = 1
  class Kind {}
  var Space = Space || {}
  Space.library = true
  function change() { return ++changing }
  const name = "of the script" // the end`

test.each([
  { world: "a world of its own", written: asText },
  { world: "the page's own world", written: asFunctions },
])("early scripts share all their names with those that come later in $world, also when one fails", ({ written }) => {
  const failed: Array<() => void> = []
  const page = createContext({ name: "of the page", queueMicrotask: (run: () => void) => failed.push(run) })
  const run = (code: string) => runInContext(code, page)
  run(written([`${LIBRARY}\nthrow new Error("broken")`, "var Space = Space || {}; Space.second = change()"]))
  expect(failed).toHaveLength(1)
  expect(failed[0]).toThrow("broken")
  run(written(["changing = 5"]))
  expect(run("[constant, change(), changing, typeof Kind, JSON.stringify(Space)].join()")).toBe(
    '1,6,6,function,{"library":true,"second":2}',
  )
  expect(() => run("constant = 2")).toThrow("constant variable")
  expect(run("name")).toBe("of the page")
  run("const Kind = 1")
})
