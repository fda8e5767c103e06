/*
 * Renders small hand-made trees and compares the text that comes out. One shared page mixes nested
 * containers, an empty form, an iframe that isn't loaded, a heading with line breaks and a named
 * group, and each case changes only the options it is about. The last test also covers the check
 * of search patterns by itself.
 */
import { expect, test } from "vitest"
import { ControlError } from "./control-error.ts"
import { type OutlineOptions, renderSnapshot, type SnapshotNode } from "./outline.ts"
import { patternProblem } from "./search.ts"

type Given = Partial<Pick<SnapshotNode, "named" | "structural">>
/**
 * A quote in the line marks the node as named, so a tree can be written as plain lines. What is
 * given is spread last and wins over these defaults.
 */
const node = (line: string, children: ReadonlyArray<SnapshotNode> = [], given: Given = {}): SnapshotNode => ({
  line,
  named: line.includes('"'),
  structural: false,
  frame: null,
  children,
  ...given,
})
/**
 * A container can be named too: 'group "Pay"' is both, which is why compact keeps it and drops the
 * list.
 */
const holder = (line: string, ...children: ReadonlyArray<SnapshotNode>) => node(line, children, { structural: true })

const page = [
  holder("banner", holder("list", holder("listitem", node('link "Home" [ref=e1]')))),
  holder('form "Empty"', holder("list")),
  holder("iframe ads (not loaded)"),
  node('heading "Prices\nand\u2028terms" [level=1]'),
  holder('group "Pay"', node('button "Buy [now]" [ref=e2]')),
]

/**
 * Makes every outcome one string to compare: an error becomes its message, and a truncated outline
 * ends in "(cut)".
 */
const render = (options: Partial<OutlineOptions> = {}, tree = page) => {
  const outline = renderSnapshot(tree, {
    interactive: false,
    compact: false,
    depth: Number.POSITIVE_INFINITY,
    find: null,
    maxChars: 40_000,
    ...options,
  })
  if (outline instanceof ControlError) return outline.message
  return outline.truncated ? `${outline.snapshot}\n(cut)` : outline.snapshot
}

// The form goes although it has a name: its list is empty and removed first, which leaves the form
// empty as well.
test("an outline nests, leaves out what holds nothing, and keeps each element on its line", () => {
  expect(render()).toBe(`- banner
  - list
    - listitem
      - link "Home" [ref=e1]
- iframe ads (not loaded)
- heading "Prices and terms" [level=1]
- group "Pay"
  - button "Buy [now]" [ref=e2]`)
})

// Compacting comes before the depth is counted, so at depth 2 the link already stands at the top
// and nothing is cut. In the last case the first line takes 22 + 1 characters and the second 29 +
// 1, together 53, which is over the 50 allowed.
test.each([
  [
    "compact",
    { compact: true },
    '- link "Home" [ref=e1]\n- heading "Prices and terms" [level=1]\n- group "Pay"\n  - button "Buy [now]" [ref=e2]',
  ],
  [
    "two levels deep",
    { depth: 2, compact: true },
    '- link "Home" [ref=e1]\n- heading "Prices and terms" [level=1]\n- group "Pay"\n  - button "Buy [now]" [ref=e2]',
  ],
  [
    "one level deep",
    { depth: 0 },
    '- banner …\n- iframe ads (not loaded)\n- heading "Prices and terms" [level=1]\n- group "Pay" …',
  ],
  ["interactive", { interactive: true }, '- link "Home" [ref=e1]\n- button "Buy [now]" [ref=e2]'],
  ["found by text", { find: "HOME" }, '- link "Home" [ref=e1]'],
  ["found by an expression", { find: "/^- (link|button).*e2/gi" }, '- button "Buy [now]" [ref=e2]'],
  ["not found", { find: 'a "b"' }, '(nothing matches "a \\"b\\"")'],
  ["cut at the last whole line", { interactive: true, maxChars: 50 }, '- link "Home" [ref=e1]\n(cut)'],
] as const)("%s", (_, options, expected) => {
  expect(render(options)).toBe(expected)
})

test("a page without anything to act on says so", () => {
  expect(render({ interactive: true }, [node('text: "Hello"')])).toContain("no interactive elements")
})

test("an expression that would never end is refused, and so is one that is none", () => {
  // The nested repeats can split sixty letters in a huge number of ways, and the "!" makes each
  // attempt fail at the end.
  const trap = [node(`text: "${"a".repeat(60)}!"`)]
  expect(render({ find: "/(a+)+$/" }, trap)).toContain("takes too long")
  expect(patternProblem("/(/")).toContain("/(/ is not a valid regex: ")
  // A lone "(" is accepted although it would be no valid expression between slashes.
  expect(["//", "/a", "(", "/a/i"].map(patternProblem)).toEqual([undefined, undefined, undefined, undefined])
})
