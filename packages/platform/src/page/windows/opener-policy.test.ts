/*
 * Checks when moving from one document to another parts a window from the others, and which
 * response headers give a document its policy. Both sides of a move are stances built from an
 * address and headers, which `parts` then compares by policy and origin.
 */
import { expect, test } from "vitest"
import { parts, stanceOf } from "./opener-policy.ts"

const ALONE = "same-origin"
const POPUPS = "same-origin-allow-popups"
const NO_OPENER = "noopener-allow-popups"
const HERE = "https://here.example/"
const THERE = "https://there.example/"

const stance = (url: string, policy: string, embedder = "") =>
  stanceOf(url, [
    { name: "Cross-Origin-Opener-Policy", value: policy },
    { name: "cross-origin-embedder-policy", value: embedder },
  ])

/** As the installed Chromium does it. */
test.each([
  ["", HERE, "", false],
  ["", THERE, "", false],
  ["", HERE, ALONE, true],
  ["", HERE, POPUPS, true],
  ["", HERE, NO_OPENER, true],
  [ALONE, HERE, "", true],
  [ALONE, HERE, ALONE, false],
  [ALONE, HERE, `${ALONE}; report-to="there"`, false],
  [ALONE, THERE, ALONE, true],
  [ALONE, HERE, POPUPS, true],
  [POPUPS, THERE, "", false],
  [POPUPS, HERE, POPUPS, false],
  [POPUPS, THERE, POPUPS, true],
  [NO_OPENER, THERE, "", false],
  [NO_OPENER, HERE, NO_OPENER, true],
])("a page with the policy '%s' opens %s with '%s': parted is %s", (policy, url, opened, isParted) => {
  // `isInitial` matters here: from "same-origin-allow-popups" to a document without a policy, the
  // window stays joined only because it is still on its first blank document.
  expect(parts({ ...stance(HERE, policy), isInitial: true }, stance(url, opened))).toBe(isParted)
})

test("a window that goes on by itself is parted also where its opener let it be, and not from its own kind", () => {
  const from = stance(HERE, POPUPS)
  // Neither stance is initial, so the first pair parts, while equal policies on one origin stay
  // together even for "noopener-allow-popups".
  expect([parts(from, stance(HERE, "")), parts(stance(HERE, NO_OPENER), stance(HERE, NO_OPENER))]).toEqual([
    true,
    false,
  ])
  // With "require-corp" the policy becomes "same-origin, isolated", which no longer equals the
  // plain one.
  expect(parts(stance(HERE, ALONE), stance(HERE, ALONE, "require-corp"))).toBe(true)
})

test("only a site that can't be listened to has a policy", () => {
  const policies = ["http://site.example/", "http://localhost:80/", HERE].map((url) => stance(url, ALONE).policy)
  expect(policies).toEqual(["unsafe-none", ALONE, ALONE])
})

/** Each was tried with the installed Chromium. */
test("a policy counts when the whole header is well-formed, and not otherwise", () => {
  const named = "cross-origin-opener-policy"
  const policyOf = (...values: ReadonlyArray<string>) =>
    stanceOf(
      HERE,
      values.map((value) => ({ name: named, value })),
    ).policy
  const heard = [`${ALONE};report-to="a, \\"b\\";"`, `${ALONE}; a;a=1.5; *b=c/d:e;f=?1;g=:YQ==:`]
  expect(heard.map((value) => policyOf(value))).toEqual(heard.map(() => ALONE))
  // Joined with a comma and a space, the two values read `a="b, c"`, so the comma falls inside a
  // quoted string and the header stays a single item.
  expect(policyOf(`${ALONE};a="b`, `c"`)).toBe(ALONE)
  const ignored = [
    ...[`"${ALONE}"`, "Same-Origin", `${ALONE};`, `${ALONE} ;a`, `${ALONE};;a`, `${ALONE} a`, `(${ALONE})`],
    ...[`${ALONE}; A=b`, `${ALONE}; a= b`, `${ALONE}; a="b`, `${ALONE}; a="\\b"`, `${ALONE}; a=?2`, `${ALONE}; a=(b)`],
    ...[`${ALONE}, ${ALONE}`, `${ALONE},`, `,${ALONE}`],
  ]
  expect(ignored.filter((value) => policyOf(value) !== "unsafe-none")).toEqual([])
  // Even two agreeing headers join into "same-origin, same-origin", a list instead of a single
  // token, so neither counts.
  expect([policyOf(ALONE, ALONE), policyOf(ALONE, "")]).toEqual(["unsafe-none", "unsafe-none"])
})
