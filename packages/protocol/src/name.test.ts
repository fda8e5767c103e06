import { expect, test } from "vitest"
import { cutName } from "./name.ts"

test("a name is trimmed before it is cut, and never ends in half a character", () => {
  expect(cutName("   Reading list ", 7)).toBe("Reading")
  expect(cutName("abc🌵", 4)).toBe("abc")
  expect(cutName("abc🌵", 5)).toBe("abc🌵")
})
