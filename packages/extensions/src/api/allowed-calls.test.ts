/*
 * Asks checkCall about single calls for an extension reduced to its permissions, and compares the
 * text of the refusal, or "allowed" when nothing is thrown.
 */
import { expect, test } from "vitest"
import { checkCall } from "./allowed-calls.ts"

const verdict = (permissions: ReadonlyArray<string>, name: string): string => {
  try {
    checkCall({ has: (permission) => permissions.includes(permission) }, name)
    return "allowed"
  } catch (cause) {
    return (cause as Error).message
  }
}

// The empty list shows that a namespace without needs is open to extensions with no permissions.
test.each([
  [["history"], "history.search", "allowed"],
  [["tabs"], "history.search", 'history.search needs the "history" permission.'],
  [[], "tabs.query", "allowed"],
  [["declarativeNetRequestWithHostAccess"], "declarativeNetRequest.getDynamicRules", "allowed"],
])("with the permissions %j a call of %s is %s", (permissions, name, expected) => {
  expect(verdict(permissions, name)).toBe(expected)
})
