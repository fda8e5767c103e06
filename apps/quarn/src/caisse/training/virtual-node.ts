/*
 * Keeps a tree of elements in memory, built from markup strings, that can be queried, written and
 * clicked without a browser. Writing `innerHTML` or `textContent` replaces the children first and
 * then calls the nearest `onRender`, looking from the written element upwards. Clicks, focus and
 * scrolling climb the same way through `#above` and stop at the first element that listens, so
 * nothing bubbles beyond it. Queries walk the descendants in document order and know only a
 * handful of selector forms.
 */
import { Parser } from "htmlparser2"
import type { TillElement, TillEvent } from "../environment.ts"

type Listener = (event: TillEvent) => void

/** The selectors that the till uses. */
const matcherOf = (selector: string): ((node: VirtualNode) => boolean) => {
  // For `[data-act^="add:"]` the captured prefix is `add:`. An empty prefix is still a prefix, and
  // matches every node, as a missing attribute reads as empty text.
  const prefix = /^\[data-act\^="(.*)"\]$/.exec(selector)?.[1]
  if (prefix !== undefined) return (node) => (node.attrs.get("data-act") ?? "").startsWith(prefix)
  if (selector === "[data-act]") return (node) => Boolean(node.attrs.get("data-act"))
  if (selector.startsWith("#")) return (node) => node.id === selector.slice(1)
  if (selector.startsWith(".")) return (node) => node.classList.contains(selector.slice(1))
  // A selector of another form finds nothing instead of throwing: `div .row` matches no node.
  return () => false
}

/** An element of a document in memory: enough of one for the till to run on. */
export class VirtualNode implements TillElement {
  readonly tag: string
  readonly attrs: Map<string, string>
  readonly parent: VirtualNode | undefined
  children: Array<VirtualNode | string> = []
  readonly handlers = new Map<string, Array<Listener>>()
  value: string
  /** Hears of every markup written into this element or anything inside it. */
  onRender: (() => void) | undefined
  /** The element that should be scrolled to, if any. */
  onReveal: ((node: VirtualNode) => void) | undefined
  /** The field that should have the focus. */
  onFocus: ((node: VirtualNode) => void) | undefined

  constructor(tag: string, attrs: Readonly<Record<string, string>> = {}, parent?: VirtualNode) {
    this.tag = tag
    this.attrs = new Map(Object.entries(attrs))
    this.parent = parent
    // Taken from the attribute once. From then on the two are separate: setting the attribute
    // doesn't change `value`, nor the reverse.
    this.value = attrs.value ?? ""
  }

  readonly classList = {
    contains: (name: string): boolean => this.className.split(" ").includes(name),
  }

  get id(): string {
    return this.attrs.get("id") ?? ""
  }

  set id(id: string) {
    this.attrs.set("id", id)
  }

  get className(): string {
    return this.attrs.get("class") ?? ""
  }

  set className(names: string) {
    this.attrs.set("class", names)
  }

  get tagName(): string {
    return this.tag
  }

  get disabled(): boolean {
    return this.attrs.has("disabled")
  }

  set disabled(disabled: boolean) {
    // Presence alone disables, whatever the text, so enabling has to delete the attribute.
    if (disabled) this.attrs.set("disabled", "")
    else this.attrs.delete("disabled")
  }

  readonly getAttribute = (name: string): string | null => this.attrs.get(name) ?? null

  readonly setAttribute = (name: string, value: string): void => {
    this.attrs.set(name, String(value))
  }

  readonly addEventListener = (type: string, listener: Listener): void => {
    // A new array each time, so a listener added while `fire` runs through the old one is first
    // called at the next event. A listener added twice is called twice.
    this.handlers.set(type, [...(this.handlers.get(type) ?? []), listener])
  }

  fire(type: string, target: VirtualNode, detail = 0): void {
    // The target is the element pressed, not the one whose listeners run, so they can find the
    // action from it with `closest`.
    const event = { target, detail, preventDefault: () => {}, stopPropagation: () => {} }
    for (const listener of this.handlers.get(type) ?? []) listener(event)
  }

  /** As a press on the element: the till listens above it. */
  readonly click = (): void => this.#above((node) => node.handlers.has("click"))?.fire("click", this)

  /**
   * Only `[data-act]` can match, even with an empty value; another selector climbs to the root and
   * gives null.
   */
  readonly closest = (selector: string): VirtualNode | null =>
    selector === "[data-act]" && this.attrs.has("data-act") ? this : (this.parent?.closest(selector) ?? null)

  readonly contains = (): boolean => false

  readonly querySelectorAll = (selector: string): Array<VirtualNode> => {
    const matches = matcherOf(selector)
    return [...this.#inside()].filter(matches)
  }

  readonly querySelector = (selector: string): VirtualNode | null => {
    const matches = matcherOf(selector)
    for (const node of this.#inside()) if (matches(node)) return node
    return null
  };

  /**
   * Depth first, each element before its own children, without the starting element and without
   * text. Being lazy, it lets `querySelector` stop at the first match.
   */
  *#inside(): Generator<VirtualNode> {
    for (const child of this.children) {
      if (typeof child === "string") continue
      yield child
      yield* child.#inside()
    }
  }

  get textContent(): string {
    return this.children.map((child) => (typeof child === "string" ? child : child.textContent)).join("")
  }

  set textContent(text: string) {
    this.children = text === "" ? [] : [text]
    this.#tell()
  }

  get innerHTML(): string {
    throw new Error("A document in memory is only written")
  }

  set innerHTML(markup: string) {
    // Elements dropped here keep their `parent`, so a click on one still held elsewhere climbs to
    // the same listener.
    this.children = []
    let current: VirtualNode = this
    const parser = new Parser(
      {
        onopentag: (name, attributes) => {
          const node = new VirtualNode(name, attributes, current)
          current.children.push(node)
          current = node
        },
        ontext: (text) => {
          // The parser may deliver one text in pieces, for instance around an entity. Joining them
          // keeps a single string between two elements.
          const last = current.children.at(-1)
          if (typeof last === "string") current.children[current.children.length - 1] = last + text
          else current.children.push(text)
        },
        onclosetag: () => {
          // Closing never climbs above the element being written, so the markup can't add to its
          // surroundings.
          if (current !== this) current = current.parent ?? this
        },
      },
      { lowerCaseAttributeNames: false },
    )
    // Parses in one go and closes what is still open, so the tree is complete before anyone is
    // told.
    parser.end(markup)
    this.#tell()
  }

  readonly scrollIntoView = (): void => this.#above((node) => node.onReveal !== undefined)?.onReveal?.(this)

  readonly focus = (): void => this.#above((node) => node.onFocus !== undefined)?.onFocus?.(this)

  #tell(): void {
    this.#above((node) => node.onRender !== undefined)?.onRender?.()
  }

  /**
   * Starts with the element itself. Without a listener up to the root it gives undefined, and the
   * callers then do nothing.
   */
  #above(listens: (node: VirtualNode) => boolean): VirtualNode | undefined {
    if (listens(this)) return this
    return this.parent === undefined ? undefined : this.parent.#above(listens)
  }
}
