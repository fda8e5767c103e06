/*
 * Feeds faked key events in order to one keeper and checks that a mark claims the event with its
 * direction and modifiers, not simply the next one.
 */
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

test("a page knows the shortcut that it is offered, though its user presses that key or lets it go just then", () => {
  const keys = keepKeys(
    "Page",
    () => {},
    () => {},
  )
  keys.answer(keys.ask(), true)
  const shortcut = { ctrlKey: true }
  const mark = { ...shortcut, type: "keyup", keyCode: 232, key: String.fromCodePoint(0xe807) }
  const press = (more: object) => keys.ownerOf(letter(more))

  expect([press(mark), press({ ...shortcut, type: "keyup" }), press(shortcut)]).toEqual(["Nobody", "User", 7])
  // Both are keydowns here, so only the missing Control tells the user's press from the announced
  // one.
  expect([press(mark), press({}), press(shortcut)]).toEqual(["Nobody", "User", 7])
  // Location 1 announces a release, so the keyup with Control gets the 7.
  const comesUp = { ...mark, location: 1 }
  expect([press(comesUp), press({}), press({ ...shortcut, type: "keyup" })]).toEqual(["Nobody", "User", 7])
})
