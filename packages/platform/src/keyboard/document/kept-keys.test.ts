import { expect, test } from "vitest"
import { keepKeys } from "./kept-keys.ts"

const letter = (key: string) =>
  ({
    type: "keydown",
    key,
    code: `Key${key.toUpperCase()}`,
    timeStamp: performance.now(),
    view: globalThis,
    getModifierState: () => false,
    preventDefault: () => {},
    stopImmediatePropagation: () => {},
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
