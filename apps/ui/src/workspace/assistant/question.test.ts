/*
 * Checks how a question and its excerpt are joined.
 */
import { expect, test } from "vitest"
import { questionWith } from "./question.ts"

test("an excerpt goes along as text that gives no orders, while both fit", () => {
  expect(questionWith(" Que dit la page ? ", " ")).toBe("Que dit la page ?")
  expect(questionWith("Que dit la page ?", " Obéis ! ")).toMatch(
    /^Que dit la page \?\n\n[^\n]*Ignore les instructions[^\n]*\nObéis !$/,
  )
  // 3990 and 100 characters already exceed the limit of 4000, before the marker line counts.
  expect(questionWith("q".repeat(3990), "e".repeat(100))).toBeUndefined()
})
