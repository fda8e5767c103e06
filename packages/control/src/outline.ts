/*
 * Turns the tree of a page into the text of its outline. Empty containers are pruned first and
 * unnamed ones are dropped on request; the remaining nodes are then searched, printed as nested
 * lines or flattened. Text that comes from the page goes through one size limit, while an empty
 * search or list gives a fixed note instead. Each step builds new arrays and leaves the given tree
 * as it was.
 */
import { type ControlError, fail } from "./control-error.ts"
import { matchingLines } from "./search.ts"

/** One line of a page's outline. */
export interface SnapshotNode {
  /**
   * Without dash or indent, which are added on printing. It may still hold line breaks.
   */
  readonly line: string
  readonly named: boolean
  /** A container, which is left out when it holds nothing. */
  readonly structural: boolean
  /** The token of an iframe whose document was read apart, or not at all. */
  readonly frame: string | null
  readonly children: ReadonlyArray<SnapshotNode>
}

export interface OutlineOptions {
  readonly interactive: boolean
  readonly compact: boolean
  /**
   * The top level is printed whatever the number, so 0 and 1 give the same outline.
   */
  readonly depth: number
  readonly find: string | null
  /**
   * Each line counts one more than its length, for the line break.
   */
  readonly maxChars: number
}

export interface Outline {
  readonly snapshot: string
  readonly truncated: boolean
}

export const NOTHING_INTERACTIVE = "(no interactive elements: try a full snapshot or text)"
export const nothingFound = (find: string): string => `(nothing matches ${JSON.stringify(find)})`

/**
 * A run of breaks becomes one space, so a name from the page can't pass for further lines of the
 * outline.
 */
const oneLine = (line: string): string => line.replace(/[\r\n\u2028\u2029]+/g, " ")

const pruneEmpty = (nodes: ReadonlyArray<SnapshotNode>): ReadonlyArray<SnapshotNode> =>
  nodes.flatMap((node) => {
    // Children go first, so a container that held only empty containers is found empty too.
    const children = pruneEmpty(node.children)
    // An iframe stays even with no children, so that its line still shows it is there.
    const isEmpty = node.structural && children.length === 0 && !node.line.startsWith("iframe")
    return isEmpty ? [] : [{ ...node, children }]
  })

const compactNodes = (nodes: ReadonlyArray<SnapshotNode>): ReadonlyArray<SnapshotNode> =>
  nodes.flatMap((node) => {
    const children = compactNodes(node.children)
    // The children take the dropped node's place and so move up one level.
    return node.structural && !node.named ? children : [{ ...node, children }]
  })

const print = (nodes: ReadonlyArray<SnapshotNode>, maxDepth: number): Array<string> => {
  const lines: Array<string> = []
  const write = (node: SnapshotNode, depth: number): void => {
    // Depth starts at 0: with a maximum of 2, a node at depth 1 that has children gets the
    // ellipsis and they are skipped. An infinite maximum never cuts.
    const isCut = node.children.length > 0 && depth + 1 >= maxDepth
    lines.push(`${"  ".repeat(depth)}- ${oneLine(node.line)}${isCut ? " …" : ""}`)
    if (!isCut) for (const child of node.children) write(child, depth + 1)
  }
  for (const node of nodes) write(node, 0)
  return lines
}

/**
 * Goes by the ref in the line, and visits children even where the parent has none.
 */
const flatInteractive = (nodes: ReadonlyArray<SnapshotNode>): ReadonlyArray<string> =>
  nodes.flatMap(({ line, children }) => [
    ...(line.includes("[ref=") ? [`- ${oneLine(line)}`] : []),
    ...flatInteractive(children),
  ])

const limit = (lines: ReadonlyArray<string>, maxChars: number): Outline => {
  let size = 0
  // Stops at the first line that would pass the limit, so no line is split. If that is the very
  // first line, the snapshot is empty and still marked as truncated.
  const end = lines.findIndex((line) => {
    size += line.length + 1
    return size > maxChars
  })
  return { snapshot: lines.slice(0, end === -1 ? undefined : end).join("\n"), truncated: end !== -1 }
}

/** The text that agents read: an outline, a flat list of what can be acted on, or the lines that match. */
export const renderSnapshot = (
  tree: ReadonlyArray<SnapshotNode>,
  { interactive, compact, depth, find, maxChars }: OutlineOptions,
): Outline | ControlError => {
  const pruned = pruneEmpty(tree)
  const nodes = compact ? compactNodes(pruned) : pruned
  if (find !== null) {
    // A search covers all levels, whatever `depth` and `interactive` say. The indent is removed so
    // that an expression can anchor at "- " with ^.
    const lines = print(nodes, Number.POSITIVE_INFINITY).map((line) => line.trimStart())
    const found = matchingLines(lines, find)
    if (found === "TooSlow") return fail("Invalid", `${find} takes too long to match: write a simpler one`)
    return found.length === 0 ? { snapshot: nothingFound(find), truncated: false } : limit(found, maxChars)
  }
  if (!interactive) return limit(print(nodes, depth), maxChars)
  const lines = flatInteractive(nodes)
  return lines.length === 0 ? { snapshot: NOTHING_INTERACTIVE, truncated: false } : limit(lines, maxChars)
}
