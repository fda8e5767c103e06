import { expect, test } from "vitest"
import { keepKeys } from "./kept-keys.ts"

const letter = (more: object) =>
  ({
    type: "keydown",
    key: "l",
    code: "KeyL",
    timeStamp: performance.now(),
    view: globalThis,
    getModifierState: () => false,
    preventDefault: () => {},
    stopImmediatePropagation: () => {},
    ...more,
  }) as unknown as KeyboardEvent

test("a page knows the shortcut that it is offered, though its user lets go of that key just then", () => {
  const keys = keepKeys(
    "Page",
    () => {},
    () => {},
  )
  keys.answer(keys.ask(), true)
  const mark = { type: "keyup", keyCode: 232, key: String.fromCodePoint(0xe807) }
  const press = (more: object) => keys.ownerOf(letter(more))

  expect([press(mark), press({ type: "keyup" }), press({})]).toEqual(["Nobody", "User", 7])
  expect([press({ ...mark, location: 1 }), press({}), press({ type: "keyup" })]).toEqual(["Nobody", "User", 7])
})
