/*
 * Filters two lists through `isPlainSelector`: the first must come back whole, the second empty,
 * as it holds combinators, lists, pseudo-classes with arguments, an escape, an empty string and
 * null.
 */
import { expect, test } from "vitest"
import { isPlainSelector } from "./page-rules.ts"

test("rules look for plain elements alone: how long another selector takes would tell of the page", () => {
  const plain = [
    "video",
    "*",
    "#main",
    "a.b[href]",
    "input[type='password']",
    'input[name=csrf][value^="c"]',
    "é:checked",
  ]
  const others = ["", "a b", "a > b", "a, b", ":is(q ~ tr) ~ tr", "td:has(a)", ":not(b)", "a[b='\\'']", null]
  expect([plain, others].map((selectors) => selectors.filter(isPlainSelector))).toEqual([plain, []])
})
