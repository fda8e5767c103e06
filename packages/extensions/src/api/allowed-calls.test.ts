import { expect, test } from "vitest"
import { checkCall } from "./allowed-calls.ts"

const verdict = (permissions: ReadonlyArray<string>, name: string, isInPage: boolean): string => {
  try {
    checkCall({ has: (permission) => permissions.includes(permission) }, name, isInPage)
    return "allowed"
  } catch (cause) {
    return (cause as Error).message
  }
}

test.each([
  [["history"], "history.search", false, "allowed"],
  [["tabs"], "history.search", false, 'history.search needs the "history" permission.'],
  [[], "tabs.query", false, "allowed"],
  [["history"], "history.search", true, "history.search is not for content scripts."],
  [[], "tabs.create", true, "tabs.create is not for content scripts."],
  [["storage"], "storage.run", true, "allowed"],
  [["declarativeNetRequestWithHostAccess"], "declarativeNetRequest.getDynamicRules", false, "allowed"],
])("with the permissions %j a call of %s (from a web page: %s) is %s", (permissions, name, isInPage, expected) => {
  expect(verdict(permissions, name, isInPage)).toBe(expected)
})
