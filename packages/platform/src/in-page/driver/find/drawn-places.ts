import { DrawnSigns } from "./drawn-signs.ts"

/** Where a place in a text node lies in its parent's drawn text; nothing for text that isn't drawn. */
export type DrawnPlace = (node: Text, offset: number) => number | undefined

const OBJECT = /^(img|input|textarea|select|iframe|embed|object|meter|progress)$/
const UNCOUNTED = /^(svg|canvas|video|audio)$/
const OBJECT_SIGN = "\ufffc"
const INLINE = /^(inline|contents|ruby)$/

/** What a style sheet adds isn't counted, but keeps the spaces around it apart. */
const hasDrawn = (element: Element, part: string): boolean => {
  const { content, display, position } = getComputedStyle(element, part)
  const isDrawn = display === "inline" ? content !== '""' : display.startsWith("inline")
  return content !== "none" && position !== "absolute" && isDrawn
}

/** The signs that a text node draws. Gives where each sign of its data stands, and where they end. */
const readText = (
  { data }: Text,
  { whiteSpaceCollapse, textTransform }: CSSStyleDeclaration,
  signs: DrawnSigns,
): ReadonlyArray<number> => {
  const collapses = /^(collapse|preserve-breaks)$/.test(whiteSpaceCollapse)
  const places: Array<number> = []
  for (const sign of data.split("")) {
    const isBreak = sign === "\n" && whiteSpaceCollapse !== "collapse"
    if (isBreak) signs.endLine()
    places.push(signs.length)
    if (textTransform === "uppercase") signs.length += sign.toUpperCase().length - 1
    if (isBreak || !collapses || !" \t\n\r".includes(sign)) signs.write(sign)
    else signs.writeSpace()
  }
  return [...places, signs.length]
}

/**
 * Counts as Chromium does when it is told to mark a text: spaces that collapse are left out, a picture or a field is one
 * sign, and a block stands on lines of its own. Holds until the document changes.
 */
export const countDrawnText = (): DrawnPlace => {
  /** Where each element begins and each sign of a text node stands, counted from the block that was read. */
  const starts = new Map<Element, number>()
  const places = new Map<Text, ReadonlyArray<number>>()
  const signs = new DrawnSigns()

  const readInside = (element: Element, style: CSSStyleDeclaration): void => {
    if (hasDrawn(element, "::before")) signs.space = "None"
    starts.set(element, signs.length)
    for (const child of element.childNodes) {
      if (child instanceof Element) read(child)
      else if (!(child instanceof Text)) continue
      else if (style.visibility === "visible") places.set(child, readText(child, style, signs))
      else if (/\S/.test(child.data)) signs.space = "None"
    }
    if (hasDrawn(element, "::after")) signs.space = "None"
  }

  const readObject = ({ localName }: Element): void => {
    if (!UNCOUNTED.test(localName)) signs.add(OBJECT_SIGN)
  }

  /** Its lines are its own. */
  const readBox = (element: Element, style: CSSStyleDeclaration): void => {
    if (style.display === "table-cell" && element.previousElementSibling) signs.add("\t")
    if (element.localName === "button") signs.add(OBJECT_SIGN)
    signs.space = "Barred"
    readInside(element, style)
    signs.endLine()
  }

  const readBlock = (element: Element, style: CSSStyleDeclaration): void => {
    signs.breakLine()
    readBox(element, style)
    signs.breakLine()
    if (element.localName === "p" && element.hasChildNodes() && signs.length > 0) signs.add("\n")
  }

  const read = (element: Element): void => {
    const style = getComputedStyle(element)
    const { display, float, position } = style
    if (display === "none" || (display !== "contents" && !element.checkVisibility())) return
    const isObject = OBJECT.test(element.localName) || UNCOUNTED.test(element.localName)
    const isAside = float !== "none" || /^(absolute|fixed)$/.test(position)
    const isInLine = isAside || /^(inline|contents|ruby|table-cell)/.test(display)
    if (element.localName === "br") {
      signs.endLine()
      signs.write("\n")
    } else if (!isInLine && isObject) {
      signs.endLine()
      readObject(element)
    } else if (!isInLine) readBlock(element, style)
    else if (!isObject && INLINE.test(display)) readInside(element, style)
    else {
      const before = signs.space
      if (isObject) readObject(element)
      else readBox(element, style)
      signs.space = isAside && before !== "None" ? "Barred" : "None"
    }
  }

  /** Whether a space at an element's start is drawn depends on what stands before it on its line. */
  const readAround = (element: Element): void => {
    let block = element
    while (block.parentElement && block instanceof HTMLElement && INLINE.test(getComputedStyle(block).display))
      block = block.parentElement
    signs.begin()
    readInside(block, getComputedStyle(block))
  }

  return (node, offset) => {
    const parent = node.parentElement
    if (parent === null) return undefined
    if (!starts.has(parent)) readAround(parent)
    const [start, place] = [starts.get(parent), places.get(node)?.[offset]]
    return start === undefined || place === undefined ? undefined : place - start
  }
}
