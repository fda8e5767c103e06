import { expect, test } from "vitest"
import { keepKeys } from "./kept-keys.ts"

const letter = (key: string, more: object = {}) =>
  ({
    type: "keydown",
    key,
    code: `Key${key.toUpperCase()}`,
    timeStamp: performance.now(),
    view: globalThis,
    getModifierState: () => false,
    preventDefault: () => {},
    stopImmediatePropagation: () => {},
    ...more,
  }) as unknown as KeyboardEvent

test("a page gets what is typed only once its last question is answered, and until the keyboard leaves", () => {
  let told = ""
  const keys = keepKeys(
    "Page",
    ({ key }) => {
      told += key
    },
    () => {},
  )
  const type = (key: string) => keys.ownerOf(letter(key))

  expect(type("a")).toBe("Nobody")
  const [late, last] = [keys.ask(), keys.ask()]
  keys.answer(late, true)
  expect(type("b")).toBe("Nobody")
  expect([keys.answer(last, true), keys.answer(last, false), keys.answer(last, true)]).toEqual([false, false, true])
  expect(type("c")).toBe("User")
  keys.lose()
  expect(type("d")).toBe("Nobody")
  keys.answer(last, true)
  expect(type("e")).toBe("Nobody")
  expect(told).toBe("abde")
})

test("a page knows the shortcut that it is offered, though its user lets go of that key just then", () => {
  const keys = keepKeys(
    "Page",
    () => {},
    () => {},
  )
  keys.answer(keys.ask(), true)
  const mark = { type: "keyup", keyCode: 232, key: String.fromCodePoint(0xe807) }
  const press = (more: object) => keys.ownerOf(letter("l", more))

  expect([press(mark), press({ type: "keyup" }), press({})]).toEqual(["Nobody", "User", 7])
  expect([press({ ...mark, location: 1 }), press({}), press({ type: "keyup" })]).toEqual(["Nobody", "User", 7])
})
