/*
 * Feeds invented key events through `keepKeys` and checks whom each key is given to and what is
 * told instead. A keeper carries state from key to key, such as the pending mark, the current
 * question and a dead key, so the order of calls within a test matters.
 */
import { expect, test, vi } from "vitest"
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
  // The mark names the press it announces by type, code and modifiers. A key that differs in one
  // of these passes as the user's and leaves the mark waiting, until the right one comes out as 7.
  const mark = { ...shortcut, type: "keyup", keyCode: 232, key: String.fromCodePoint(0xe807) }
  const press = (more: object) => keys.ownerOf(letter(more))

  expect([press(mark), press({ ...shortcut, type: "keyup" }), press(shortcut)]).toEqual(["Nobody", "User", 7])
  expect([press(mark), press({}), press(shortcut)]).toEqual(["Nobody", "User", 7])
  const comesUp = { ...mark, location: 1 }
  expect([press(comesUp), press({}), press({ ...shortcut, type: "keyup" })]).toEqual(["Nobody", "User", 7])
})

test("a page gets what is typed only once its last question is answered, and until the keyboard leaves", () => {
  let told = ""
  const keys = keepKeys(
    "Page",
    ({ key }) => {
      told += key
    },
    () => {},
  )
  const type = (key: string) => keys.ownerOf(letter({ key, code: `Key${key.toUpperCase()}` }))

  // An application's menu edits text by a key without a name, which does so only as it is.
  expect([type("a"), type("")]).toEqual(["Nobody", "User"])
  // The second question outdates the first, so the late answer changes nothing and "b" is still
  // withheld.
  const [late, last] = [keys.ask(), keys.ask()]
  keys.answer(late, true)
  expect(type("b")).toBe("Nobody")
  // The first answer fails because keys were told since the question, the second because it isn't
  // the last. Only then is nothing outstanding.
  expect([keys.answer(last, true), keys.answer(last, false), keys.answer(last, true)]).toEqual([false, false, true])
  expect(type("c")).toBe("User")
  keys.lose()
  expect(type("d")).toBe("Nobody")
  // Losing the keyboard moved the question number on, so this answer is stale.
  keys.answer(last, true)
  expect(type("e")).toBe("Nobody")
  expect(told).toBe("abde")
})

test("a letter after a dead key is kept as what the two type", () => {
  const told: Array<string> = []
  const keys = keepKeys(
    "Page",
    ({ key }) => void told.push(key),
    () => {},
  )
  const type = (key: string, characters: string) => {
    keys.ownerOf(letter({ key }))
    for (const character of characters)
      keys.hearCharacter(letter({ type: "keypress", key: character, isTrusted: true }))
  }
  // Shift doesn't end the wait after a dead key. "E" is held back until its character arrives and
  // is told as "Ê", while "t" is told at once and its own character is ignored.
  for (const [key, characters] of Object.entries({ Dead: "", Shift: "", E: "Ê", t: "t" })) type(key, characters)
  for (const [key, characters] of Object.entries({ Dead: "", t: "^t" })) type(key, characters)
  expect(told).toEqual(["Dead", "Ê", "t", "Dead", "^", "t"])
})

test("a key bears the time of a clock that was set back since the last one", () => {
  const keys = keepKeys(
    "Page",
    () => {},
    () => {},
  )
  const now = Date.now()
  vi.useFakeTimers({ now })
  try {
    const times = [0, 0, -3_600_000].map((change) => {
      vi.setSystemTime(now + change)
      return keys.describe(letter({})).time - now
    })
    // Equal readings are pushed at least 0.01 ms apart, but a jump back of more than a second is
    // taken over.
    expect(times[1]).toBeGreaterThan(times[0]!)
    expect(times[2]).toBeCloseTo(-3_600_000, -2)
  } finally {
    vi.useRealTimers()
  }
})
