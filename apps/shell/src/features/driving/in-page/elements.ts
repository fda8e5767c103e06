import type { RefRange } from "../shared/page-request.ts"

/** Refs of elements, texts, and what stands where in the document. */

/** What the frame's document remembers of the elements that were told to agents. */
export const told = {
  next: 1,
  byRef: new Map<string, WeakRef<Element>>(),
  refs: new WeakMap<Element, string>(),
  nextFrame: 1,
  frames: new Map<string, WeakRef<HTMLIFrameElement>>(),
  frameTokens: new WeakMap<Element, string>(),
}

/** What the page last asked files for: many make a field for it that they never show. */
let asked: Element | undefined

const alive = <E extends Element>(held: WeakRef<E> | undefined): E | undefined => {
  const element = held?.deref()
  return element?.isConnected || element === asked ? element : undefined
}

/**
 * Before new refs are given, from this number on. Those that never arrived mean nothing to any agent, and a page that
 * draws itself anew all the time would fill the tables with what is long gone.
 */
export const forgetOthers = ({ from, next }: RefRange, base: number): void => {
  for (const [ref, held] of told.byRef) {
    const element = held.deref()
    const number = Number(ref.slice(1))
    if (element !== undefined && from <= number && number < next) continue
    told.byRef.delete(ref)
    if (element !== undefined) told.refs.delete(element)
  }
  for (const [token, frame] of told.frames) if (frame.deref() === undefined) told.frames.delete(token)
  told.next = base
}

export const refOf = (element: Element): string => {
  const known = told.refs.get(element)
  if (known !== undefined) return known
  const ref = `e${told.next++}`
  told.refs.set(element, ref)
  told.byRef.set(ref, new WeakRef(element))
  return ref
}

export const asking = (element: Element, known: RefRange, base: number): number => {
  asked = element
  forgetOthers(known, base)
  return Number(refOf(element).slice(1))
}

export const tokenOf = (frame: HTMLIFrameElement): string => {
  const known = told.frameTokens.get(frame)
  if (known !== undefined) return known
  const token = `f${told.nextFrame++}`
  told.frameTokens.set(frame, token)
  told.frames.set(token, new WeakRef(frame))
  return token
}

export const squash = (text: string, most: number): string => {
  // Some pages keep empty places open with a blank of no width.
  const short = text.replaceAll("\u200b", "").replace(/\s+/g, " ").trim()
  return short.length > most ? `${short.slice(0, most - 1)}…` : short
}

export const windowOf = (element: Element): Window & typeof globalThis => element.ownerDocument.defaultView ?? window
export const styleOf = (element: Element): CSSStyleDeclaration => windowOf(element).getComputedStyle(element)

const isPlain = ({ firstChild }: Element): boolean =>
  firstChild !== null && firstChild.nextSibling === null && firstChild.nodeType === Node.TEXT_NODE

const holdsTrees = (element: Element): boolean =>
  [element, ...element.querySelectorAll("*")].some(({ shadowRoot, localName }) => shadowRoot || localName === "slot")

/** Old pages are made of nothing else. */
export const isFrame = ({ localName }: Element): boolean => localName === "iframe" || localName === "frame"

/** What a person sees of it. Asking for that takes long, and most elements hold nothing but a text. */
export const wholeText = (element: Element): string => {
  if (isPlain(element) && styleOf(element).textTransform === "none") return element.textContent ?? ""
  if (holdsTrees(element))
    return [...childrenOf(element)]
      .map(textWithin)
      .join("")
      .replace(/\s*\n\s*/g, "\n")
      .trim()
  // biome-ignore lint/performance/useDomNodeTextContent: it includes what is hidden
  return (element as HTMLElement).innerText ?? element.textContent ?? ""
}

/** Chromium's own text of an element passes over shadow trees, and over what is put into them. */
const textWithin = (node: Node): string => {
  if (node.nodeType === Node.TEXT_NODE) return (node as Text).data.replace(/\s+/g, " ")
  if (node.nodeType !== Node.ELEMENT_NODE || isFrame(node as Element)) return ""
  const element = node as Element
  if (!isVisible(element)) return ""
  return /^(inline|contents)/.test(styleOf(element).display) ? wholeText(element) : `\n${wholeText(element)}\n`
}

export const documentOf = (frame: HTMLIFrameElement): Document | null => {
  try {
    return frame.contentDocument
  } catch {
    return null
  }
}

/** Cheaper than to ask for all of it, for who comes down from a visible parent. */
export const isShown = (element: Element, style: CSSStyleDeclaration): boolean =>
  style.display === "contents" || (element.checkVisibility() && style.visibility === "visible" && style.opacity !== "0")

export const isVisible = (element: Element): boolean =>
  element.checkVisibility({ opacityProperty: true, visibilityProperty: true }) ||
  styleOf(element).display === "contents"

/** A frame of a pixel shows nothing, and only counts its visitors. */
export const isShownFrame = (frame: HTMLIFrameElement): boolean =>
  frame.clientWidth > 1 && frame.clientHeight > 1 && isVisible(frame)

/** What is drawn inside a node. */
export const childrenOf = (element: Element): Iterable<Node> => {
  if (element.shadowRoot) return element.shadowRoot.childNodes
  if (element.localName === "details" && !(element as HTMLDetailsElement).open)
    return element.querySelectorAll(":scope > summary:first-of-type")
  if (element.localName === "slot") return (element as HTMLSlotElement).assignedNodes({ flatten: true })
  if (isFrame(element)) return documentOf(element as HTMLIFrameElement)?.body?.childNodes ?? []
  return element.childNodes
}

export const elementOf = (ref: string) => alive(told.byRef.get(ref))

export const frameOf = (token: string) => alive(told.frames.get(token))

export const quote = (text: string) => JSON.stringify(text)

export const textOf = (element: Element) => squash(wholeText(element), 100)
