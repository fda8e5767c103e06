/**
 * Collects the text that a reader can see, by walking text nodes in document order and joining the
 * trimmed pieces. The walk starts at the main content, or covers the whole body when a selection
 * is followed. It ends once enough text is gathered or too many nodes were visited, so a huge page
 * can't hold it up.
 */
const MOST_NODES = 15_000
const TYPED_INTO =
  'textarea, input:not([type="button" i], [type="submit" i], [type="reset" i], [type="checkbox" i], [type="radio" i], [type="range" i], [type="color" i], [type="file" i], [type="image" i])'
const UNREAD =
  'input, textarea, form, select, script, style, noscript, svg, [hidden], [aria-hidden="true" i], [inert], [data-private], [role="textbox" i], [contenteditable]:not([contenteditable="false" i])'

const isRead = ({ parentElement: parent }: Node) =>
  parent !== null &&
  parent.closest(UNREAD) === null &&
  !parent.isContentEditable &&
  parent.checkVisibility({ opacityProperty: true, visibilityProperty: true }) &&
  parent.getClientRects().length > 0

/** The text that can be read on the page, or the selected part of it; nothing while the user types. */
export const visibleText = (longest: number, separator: string, followsSelection: boolean): string => {
  let focused = document.activeElement
  // For focus inside a shadow tree the document names only the host, so open roots are followed
  // down to the real element.
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement
  if (focused?.matches(TYPED_INTO) || (focused instanceof HTMLElement && focused.isContentEditable)) return ""

  const selection = getSelection()
  const range =
    followsSelection && selection && !selection.isCollapsed && selection.rangeCount > 0
      ? selection.getRangeAt(0)
      : undefined
  // A selection may lie outside the main content, so the body is searched then.
  const root = (!range && document.querySelector('main, article, [role="main" i]')) || document.body
  if (root === null) return ""

  const chosenPart = (node: Node) => {
    const text = node.nodeValue ?? ""
    if (!range) return text
    if (!selection?.containsNode(node, true)) return ""
    // Offsets count characters only when the boundary is this very text node. Selecting 4 to 7
    // within "Bonjour" gives "our".
    const end = node === range.endContainer ? range.endOffset : text.length
    return text.slice(node === range.startContainer ? range.startOffset : 0, end)
  }

  const pieces: Array<string> = []
  const nodes = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  let length = 0
  for (let visited = 0; length <= longest && visited < MOST_NODES && nodes.nextNode(); visited++) {
    const node = nodes.currentNode
    const piece = chosenPart(node).trim()
    // The cheap test comes first, since `isRead` needs styles and layout.
    if (piece === "" || !isRead(node)) continue
    pieces.push(piece)
    length += piece.length + separator.length
  }
  return pieces.join(separator).slice(0, longest)
}
