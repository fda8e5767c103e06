/*
 * Checks that stepping through the menu wraps at both ends and passes over rows that the browser's
 * state rules out.
 */
import { expect, test } from "vitest"
import { someProfile, someState } from "../../../../../packages/protocol/src/testing.ts"
import { stepRow } from "./new-menu.tsx"

test("the arrow keys go round the rows that can be used", () => {
  const state = someState()
  expect(stepRow(state, null, 1)).toBe("NewProfile")
  expect(stepRow(state, null, -1)).toBe("NewTab")
  expect(stepRow(state, "NewTab", 1)).toBe("NewProfile")
  // In this state the rows between the folder and the tab are unavailable, so one step crosses a
  // whole group.
  const hidden = someState({ profiles: [someProfile({ private: true })] })
  expect(stepRow(hidden, "NewFolder", 1)).toBe("NewTab")
})
