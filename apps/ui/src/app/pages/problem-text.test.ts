/*
 * Holds the edges of the certificate range, with -200 and -299 inside and -199 and -300 outside,
 * and checks that the description is what appears as the code.
 */
import { expect, test } from "vitest"
import { pageProblemText } from "./problem-text.ts"

test.each([
  [-199, "This page couldn’t load"],
  [-200, "This site’s connection isn’t private"],
  [-299, "This site’s connection isn’t private"],
  [-300, "This page couldn’t load"],
  [-106, "You’re offline"],
  [-400, "This page came of a form"],
])("the code %i reads '%s'", (code, title) => {
  expect(pageProblemText({ _tag: "LoadFailed", code, description: "ERR" })).toMatchObject({ title, code: "ERR" })
})
