/** Where a place in a text node lies in its parent's drawn text; nothing for text that isn't drawn. */
export type DrawnPlace = (node: Text, offset: number) => number | undefined

/**
 * Counts as Chromium does when it is told to mark a text: spaces that collapse are left out, a picture or a field is one
 * sign, and a block stands on lines of its own. Holds until the document changes.
 */
export const countDrawnText = (): DrawnPlace => {
  const OBJECT = /^(img|input|textarea|select|iframe|embed|object|meter|progress)$/
  const UNCOUNTED = /^(svg|canvas|video|audio)$/
  const OBJECT_SIGN = "\ufffc"
  const INLINE = /^(inline|contents|ruby)$/
  /** Where each element begins and each sign of a text node stands, counted from the block that was read. */
  const starts = new Map<Element, number>()
  const signs = new Map<Text, ReadonlyArray<number>>()
  let length = 0
  let last = "\n"
  /** A space counts only once something follows it on its line. */
  let space: "None" | "Due" | "Barred" = "Barred"

  const add = (sign: string): void => {
    length += 1
    last = sign
  }
  const write = (sign: string): void => {
    add(sign)
    space = sign === "\n" ? "Barred" : "None"
  }
  const endLine = (): void => {
    if (space === "Due") length -= 1
    space = "Barred"
  }
  const breakLine = (): void => {
    endLine()
    if (last !== "\n") add("\n")
  }

  const readText = (node: Text, { whiteSpaceCollapse, visibility, textTransform }: CSSStyleDeclaration): void => {
    if (visibility !== "visible") {
      if (/\S/.test(node.data)) space = "None"
      return
    }
    const collapses = /^(collapse|preserve-breaks)$/.test(whiteSpaceCollapse)
    const places: Array<number> = []
    for (const sign of node.data.split("")) {
      const isBreak = sign === "\n" && whiteSpaceCollapse !== "collapse"
      if (isBreak) endLine()
      places.push(length)
      if (textTransform === "uppercase") length += sign.toUpperCase().length - 1
      if (isBreak || !collapses || !" \t\n\r".includes(sign)) write(sign)
      else if (space === "None") {
        add(" ")
        space = "Due"
      }
    }
    signs.set(node, [...places, length])
  }

  /** What a style sheet adds isn't counted, but keeps the spaces around it apart. */
  const hasDrawn = (element: Element, part: string): boolean => {
    const { content, display, position } = getComputedStyle(element, part)
    const isDrawn = display === "inline" ? content !== '""' : display.startsWith("inline")
    return content !== "none" && position !== "absolute" && isDrawn
  }

  const readInside = (element: Element, style: CSSStyleDeclaration): void => {
    if (hasDrawn(element, "::before")) space = "None"
    starts.set(element, length)
    for (const child of element.childNodes) {
      if (child instanceof Text) readText(child, style)
      else if (child instanceof Element) read(child)
    }
    if (hasDrawn(element, "::after")) space = "None"
  }

  const readObject = ({ localName }: Element): void => {
    if (!UNCOUNTED.test(localName)) add(OBJECT_SIGN)
  }

  /** Its lines are its own. */
  const readBox = (element: Element, style: CSSStyleDeclaration): void => {
    if (style.display === "table-cell" && element.previousElementSibling) add("\t")
    if (element.localName === "button") add(OBJECT_SIGN)
    space = "Barred"
    readInside(element, style)
    endLine()
  }

  const readBlock = (element: Element, style: CSSStyleDeclaration): void => {
    breakLine()
    readBox(element, style)
    breakLine()
    if (element.localName === "p" && element.hasChildNodes() && length > 0) add("\n")
  }

  const read = (element: Element): void => {
    const style = getComputedStyle(element)
    const { display, float, position } = style
    if (display === "none" || (display !== "contents" && !element.checkVisibility())) return
    const isObject = OBJECT.test(element.localName) || UNCOUNTED.test(element.localName)
    const isAside = float !== "none" || /^(absolute|fixed)$/.test(position)
    const isInLine = isAside || /^(inline|contents|ruby|table-cell)/.test(display)
    if (element.localName === "br") {
      endLine()
      write("\n")
    } else if (!isInLine && isObject) {
      endLine()
      readObject(element)
    } else if (!isInLine) readBlock(element, style)
    else if (!isObject && INLINE.test(display)) readInside(element, style)
    else {
      const before = space
      if (isObject) readObject(element)
      else readBox(element, style)
      space = isAside && before !== "None" ? "Barred" : "None"
    }
  }

  /** Whether a space at an element's start is drawn depends on what stands before it on its line. */
  const readAround = (element: Element): void => {
    let block = element
    while (block.parentElement && block instanceof HTMLElement && INLINE.test(getComputedStyle(block).display))
      block = block.parentElement
    ;[length, last, space] = [0, "\n", "Barred"]
    readInside(block, getComputedStyle(block))
  }

  return (node, offset) => {
    const parent = node.parentElement
    if (parent === null) return undefined
    if (!starts.has(parent)) readAround(parent)
    const [start, place] = [starts.get(parent), signs.get(node)?.[offset]]
    return start === undefined || place === undefined ? undefined : place - start
  }
}
