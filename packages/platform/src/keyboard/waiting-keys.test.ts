import { expect, test } from "vitest"
import type { TypedKey } from "../shared/keyboard/kept-keys.ts"
import { WaitingKeys } from "./waiting-keys.ts"

const now = Date.now()
const typed = (key: string, after: number, isStray = false) => ({ key, time: now + after, isStray }) as TypedKey
const textOf = (keys: ReadonlyArray<TypedKey>): string => keys.map(({ key }) => key).join("")

test("keys are given once, in the order of typing, and those that come too late for it are lost", () => {
  const keys = new WaitingKeys()
  for (const key of [typed("b", 60), typed("a", 0), typed("c", 120)]) keys.add(key)
  expect(textOf(keys.takeAll())).toBe("abc")
  keys.add(typed("late", 60))
  keys.add(typed("d", 180))
  expect(textOf(keys.takeAll())).toBe("d")
})

test("what waits for a page goes on waiting when a program's turn ends", () => {
  const keys = new WaitingKeys()
  for (const key of [typed("p", 0), typed("x", 60, true), typed("q", 120)]) keys.add(key)
  expect(textOf(keys.takeStrays())).toBe("x")
  expect(textOf(keys.takeAll())).toBe("pq")
})
