import type {} from "./driver.ts"

/** Knows the word of an editable text that the last menu was opened on, and replaces it. */
export const findWords = (isUsers = ({ isTrusted }: Event) => isTrusted): void => {
  const { listen, on } = ferrune
  const AROUND = 100
  type Field = HTMLInputElement | HTMLTextAreaElement
  let last: { readonly node: Field | Text; readonly word: string; readonly start: number } | undefined

  const textOf = (node: Field | Text): string => (node instanceof Text ? node.data : node.value)
  const isChecked = (node: Node): node is Field | Text => {
    if (node instanceof Text) return Boolean(node.parentElement?.isContentEditable && node.parentElement.spellcheck)
    const isField =
      node instanceof HTMLInputElement ? /^(text|search)$/.test(node.type) : node instanceof HTMLTextAreaElement
    return isField && (node as Field).spellcheck && (node as Field).matches(":read-write")
  }

  listen(window, "contextmenu", (event: MouseEvent) => {
    if (!isUsers(event)) return
    last = undefined
    const shadowRoots = event.composedPath().filter((node) => node instanceof ShadowRoot)
    const caret = document.caretPositionFromPoint(event.clientX, event.clientY, { shadowRoots })
    if (!caret || !isChecked(caret.offsetNode)) return
    const from = Math.max(0, caret.offset - AROUND)
    const parts = new Intl.Segmenter([], { granularity: "word" }).segment(
      textOf(caret.offsetNode).slice(from, caret.offset + AROUND),
    )
    // The caret nearest to a word's last letter stands behind it.
    const found = [0, 1].map((back) => parts.containing(caret.offset - from - back)).find((part) => part?.isWordLike)
    if (found) last = { node: caret.offsetNode, word: found.segment, start: from + found.index }
  })

  on("word", () => last?.word)
  on("replaceWord", (replacement) => {
    if (!last?.node.isConnected || !textOf(last.node).startsWith(last.word, last.start)) return
    const { node, start } = last
    const end = start + last.word.length
    last = undefined
    if (node instanceof Text) getSelection()?.setBaseAndExtent(node, start, node, end)
    else {
      node.focus({ preventScroll: true })
      node.setSelectionRange(start, end)
    }
    // As if it were typed: the page hears of it, and it can be undone.
    document.execCommand("insertText", false, replacement)
  })
}
