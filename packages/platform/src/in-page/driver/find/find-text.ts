/** One occurrence of a text: over text nodes, or in the value of a field. */
export interface Match {
  readonly from: Piece
  readonly to: Piece
  /** From the first to the last. */
  readonly nodes: ReadonlyArray<Piece["node"]>
  readonly start: number
  readonly end: number
}

/** Where some of the document's text stands, and at which place of the whole it begins. */
interface Piece {
  readonly node: Text | HTMLInputElement | HTMLTextAreaElement
  readonly at: number
}

/** Finds a text in what the document draws, whatever the case, the accents and the spacing, within one block at a time. */
export const findText = (wanted: string): ReadonlyArray<Match> => {
  const MOST = 20_000
  const UNDRAWN = /^(script|style|noscript|iframe|object|canvas|video|audio|select|title|desc|defs)$/
  const TEXT_FIELD = /^(text|search|url|tel|email|textarea)$/
  const BREAK = "\0"
  const pieces: Array<Piece> = []
  let whole = ""

  const plainSign = (sign: string): string => {
    if ("‘’".includes(sign)) return "'"
    if ("“”".includes(sign)) return '"'
    const bare = sign.normalize("NFD").replace(/[\u0300-\u036f]/g, "")
    return bare.length === 1 ? bare : sign
  }
  // Every sign keeps its place.
  const plain = (text: string): string =>
    text
      .replace(/[\u00c0-\u2100]/g, plainSign)
      .toLowerCase()
      .replaceAll("ς", "σ")

  const add = (node: Piece["node"], text: string): void => {
    pieces.push({ node, at: whole.length })
    whole += text
  }
  const childrenOf = (element: Element): Iterable<Node> => {
    const assigned = element instanceof HTMLSlotElement ? element.assignedNodes() : []
    return assigned.length > 0 ? assigned : (element.shadowRoot ?? element).childNodes
  }
  const read = (element: Element): void => {
    const { display, visibility } = getComputedStyle(element)
    if (display === "none" || UNDRAWN.test(element.localName)) return
    const edge = /^(inline|contents|ruby)$/.test(display) && element.localName !== "br" ? "" : BREAK
    const isSeen = visibility === "visible"
    whole += edge
    if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) {
      if (isSeen && TEXT_FIELD.test(element.type)) add(element, element.value + BREAK)
      return
    }
    for (const child of childrenOf(element)) {
      if (child instanceof Element) read(child)
      else if (isSeen && child instanceof Text) add(child, child.data)
    }
    whole += edge
  }

  // Accents may stand as signs of their own, and long words hold hyphens that aren't drawn.
  const UNSEEN = "[\\u0300-\\u036f\\u00ad]*"
  const signs = [...plain(wanted).replace(new RegExp(UNSEEN, "g"), "").replace(/\s+/g, " ")]
  const pattern = signs.map((sign) => (sign === " " ? "\\s+" : `\\u{${sign.codePointAt(0)?.toString(16)}}${UNSEEN}`))
  if (pattern.length === 0 || innerWidth === 0 || innerHeight === 0) return []
  read(document.body ?? document.documentElement)

  let passed = 0
  const pieceAt = (place: number): Piece => {
    while ((pieces[passed + 1]?.at ?? Number.POSITIVE_INFINITY) <= place) passed += 1
    return pieces[passed]!
  }
  const matches: Array<Match> = []
  for (const { index, 0: found } of plain(whole).matchAll(new RegExp(pattern.join(""), "gu"))) {
    const from = pieceAt(index)
    const first = passed
    const to = pieceAt(index + found.length - 1)
    const nodes = pieces.slice(first, passed + 1).map(({ node }) => node)
    if (matches.push({ from, to, nodes, start: index - from.at, end: index + found.length - to.at }) === MOST) break
  }
  return matches
}
