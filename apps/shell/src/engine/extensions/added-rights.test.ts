import { expect, test } from "vitest"
import { addedRights } from "./added-rights.ts"

const scripts = (...matches: ReadonlyArray<string>) => ({ content_scripts: [{ matches }] })
const onMany = { host_permissions: ["a", "b", "c", "d"].map((name) => `https://${name}.test/*`) }

test.each([
  ["nothing new", { permissions: ["tabs"] }, { permissions: ["tabs"] }, undefined],
  ["what needs no warning", {}, { permissions: ["storage", "alarms"] }, undefined],
  ["what is implied", { permissions: ["history"] }, { permissions: ["history", "tabs"] }, undefined],
  [
    "a site within those it has",
    scripts("*://*.one.test/*"),
    { host_permissions: ["https://www.one.test/*"] },
    undefined,
  ],
  ["fewer sites", { host_permissions: ["<all_urls>"] }, scripts("https://one.test/*"), undefined],
  ["a permission", {}, { permissions: ["downloads"] }, { permissions: ["downloads"], host_permissions: [] }],
  [
    "one site more than many",
    onMany,
    { host_permissions: [...onMany.host_permissions, "https://e.test/*"] },
    { permissions: [], host_permissions: ["https://e.test/*"] },
  ],
])("an update that asks for %s", (_, before, after, added) => {
  expect(addedRights(before, after)).toEqual(added)
})
