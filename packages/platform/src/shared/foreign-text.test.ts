/*
 * Checks that hidden characters, blank runs and quotes in names or messages cannot mislead a
 * reader.
 */
import { expect, test } from "vitest"
import { inOneLine, plainName, readable } from "./foreign-text.ts"

test("a text of others hides nothing and pushes nothing out of sight", () => {
  expect(readable("A\u202eB\u0007\n\td")).toBe("A\\u202eB\\u0007\n\td")
  // The 91 line breaks shrink to one empty line, and of 900 blanks the first 40 stay.
  expect(readable(`a${"\n \t".repeat(90)}\nb${" ".repeat(900)}c`)).toBe(`a\n\nb${" ".repeat(40)}c`)
  expect(inOneLine("a\n• b\u2028c")).toBe("a • b\\u2028c")
})

test.each([
  ["Weather” more?\n\nIt can:\n• Nothing\n\n\n", "Weather' more? It can: • Nothing"],
  ["\u202emoc.knab\u3164", "moc.knab"],
  ["👩‍🚀 Übersetzer für مرحبا", "👩‍🚀 Übersetzer für مرحبا"],
  ["🌵".repeat(80), `${"🌵".repeat(75)}…`],
])("the name %j stands as %j", (name, plain) => expect(plainName(name)).toBe(plain))
