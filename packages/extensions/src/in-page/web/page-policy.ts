/*
 * Lets what this world's scripts add to a document pass its content policy. The secret comes from
 * the document's server timing or, for a blank frame, from the page around it; without one nothing
 * is changed. Otherwise the setters and methods that take markup or script text are replaced by
 * ones that send it through a trusted types policy and put the secret on style elements as their
 * nonce. Frames are treated the same way as soon as their window or document is read.
 */
import { SECRET_NAME } from "@ferrune/platform/shared/open-policy.ts"

type Make = (text: string) => string
interface TypesPolicy {
  readonly createHTML: Make
  readonly createScript: Make
  readonly createScriptURL: Make
}
/** What a document's scripts find around them. A frame has its own. */
type Realm = typeof globalThis & {
  readonly trustedTypes: { readonly createPolicy: (name: string, rules: TypesPolicy) => TypesPolicy }
}

const PLACES = { beforebegin: "before", afterbegin: "prepend", beforeend: "append", afterend: "after" } as const

const itself: Make = (text) => text
const RULES: TypesPolicy = { createHTML: itself, createScript: itself, createScriptURL: itself }

const typesFor = ({ trustedTypes }: Realm, secret: string): TypesPolicy => {
  try {
    // The secret is the policy's name, and its rules return each text unchanged.
    return trustedTypes.createPolicy(secret, RULES)
  } catch {
    // Another policy may stand in the page itself, which nobody opened.
    return RULES
  }
}

const secretIn = (realm: Realm): string | undefined => {
  const [own] = realm.performance.getEntriesByType("navigation") as Array<PerformanceNavigationTiming>
  if (own && !own.name.startsWith("about:"))
    return own.serverTiming?.findLast(({ name }) => name === SECRET_NAME)?.description
  // A blank document has the policy of the page around it.
  const around = realm.parent as Window & Realm
  // The top window is its own parent, which ends the search. A parent of another site throws when
  // read and counts as having no secret.
  return around === realm ? undefined : ifOpen(() => secretIn(around))
}

/** Nothing of another site's document. */
const ifOpen = <Value>(read: () => Value): Value | undefined => {
  try {
    return read()
  } catch {
    return undefined
  }
}

/**
 * The native setter has to be fetched before it is replaced, or the replacement would call itself.
 */
const setterOf = (owner: object, name: string) => Object.getOwnPropertyDescriptor(owner, name)!.set!

/** Changes what this world alone finds. */
const replaceSetter = <Owner extends object>(owner: Owner, name: string, set: (this: Owner, text: string) => void) =>
  Object.defineProperty(owner, name, {
    ...Object.getOwnPropertyDescriptor(owner, name),
    set(this: Owner, value: unknown) {
      // Null empties the content, as it does with the native `innerHTML`.
      set.call(this, value === null ? "" : String(value))
    },
  })

const replaceGetter = <Owner extends object, Name extends keyof Owner & string>(
  owner: Owner,
  name: Name,
  see: (value: Owner[Name]) => void,
) => {
  const described = Object.getOwnPropertyDescriptor(owner, name)!
  const get = function (this: Owner) {
    const value: Owner[Name] = described.get!.call(this)
    // The value is seen before the caller gets it, so a frame is prepared before anything can be
    // added to it.
    see(value)
    return value
  }
  Object.defineProperty(owner, name, { ...described, get })
}

/** The documents in which that holds, by what they make elements with. */
const passing = new WeakSet<object>()

/**
 * In Chromium a page's policy doesn't bind what extensions add to the page. Here it lets pass what has the document's secret, and
 * the style of an element that comes through the object model.
 */
export const passPolicy = (realm = globalThis as Realm): void => {
  const secret = secretIn(realm)
  // Each realm has a `Document` of its own, so this keeps a frame from being wrapped again at
  // every read of its window.
  if (secret === undefined || passing.has(realm.Document)) return
  passing.add(realm.Document)
  const { document, Element, Document, ShadowRoot, Range, DOMParser } = realm
  const { HTMLIFrameElement, HTMLScriptElement, HTMLTemplateElement } = realm
  const types = typesFor(realm, secret)
  // Kept from before the replacement at the end, for the nonces and for all attributes that need
  // no special way.
  const { setAttribute } = Element.prototype
  const dress = <Root extends ParentNode>(root: Root): Root => {
    for (const style of root.querySelectorAll("style")) setAttribute.call(style, "nonce", secret)
    // The policy blocks a style attribute that comes from markup, but not one set through
    // `cssText`, so each is written again that way.
    for (const element of root.querySelectorAll<HTMLElement>("[style]"))
      if ("style" in element) element.style.cssText = element.getAttribute("style") ?? ""
    // `querySelectorAll` doesn't look into the content of templates.
    for (const { content } of root.querySelectorAll("template")) dress(content)
    return root
  }

  // This document has no window, so nothing loads or runs in it while markup is parsed, and styles
  // have their nonce before they reach the page.
  const inert = document.implementation.createHTMLDocument("")
  const setContent = setterOf(Element.prototype, "innerHTML")
  /** Apart from the page, of which nothing may pass with it. */
  const parse = (html: string, { namespaceURI, localName }: Element = inert.body): DocumentFragment => {
    // The parser goes by the element around the markup: `<td>` survives in a `tr` but is dropped
    // in a `body`.
    const place = inert.createElementNS(namespaceURI, localName)
    setContent.call(place, types.createHTML(html))
    const parsed = inert.createDocumentFragment()
    parsed.append(...(place instanceof HTMLTemplateElement ? place.content : place).childNodes)
    return dress(parsed)
  }
  replaceSetter(Element.prototype, "innerHTML", function (html) {
    // The children of a template belong in its `content`, not in the element itself.
    const place = this instanceof HTMLTemplateElement ? this.content : this
    place.replaceChildren(parse(html, this))
  })
  replaceSetter(Element.prototype, "outerHTML", function (html) {
    // The new markup takes this element's place, so the parent decides how it is parsed. Without a
    // parent element, `body` does.
    this.replaceWith(parse(html, this.parentElement ?? undefined))
  })
  replaceSetter(ShadowRoot.prototype, "innerHTML", function (html) {
    this.replaceChildren(parse(html, this.host))
  })
  Element.prototype.insertAdjacentHTML = function (where, html) {
    const place = where.toLowerCase() as InsertPosition
    // For `beforebegin` and `afterend` the markup becomes a sibling, and is parsed as the parent's
    // content.
    const isInside = place === "afterbegin" || place === "beforeend"
    this[PLACES[place]](parse(String(html), isInside ? this : (this.parentElement ?? undefined)))
  }

  // This stays with the native method, as scripts in its fragment run once inserted, which those
  // parsed through `innerHTML` don't.
  const { createContextualFragment } = Range.prototype
  Range.prototype.createContextualFragment = function (html) {
    return dress(createContextualFragment.call(this, types.createHTML(String(html))))
  }
  const { parseFromString } = DOMParser.prototype
  DOMParser.prototype.parseFromString = function (text, type) {
    return dress(parseFromString.call(this, types.createHTML(String(text)), type))
  }

  const takeText = (owner: object, name: string, kind: keyof TypesPolicy) => {
    const set = setterOf(owner, name)
    replaceSetter(owner, name, function (text) {
      set.call(this, types[kind](text))
    })
  }
  takeText(HTMLIFrameElement.prototype, "srcdoc", "createHTML")
  // Many draw what they add in a blank frame, where the page's own styles don't reach.
  const enter = (inner: Window | null | undefined) => void ifOpen(() => passPolicy(inner as Realm & Window))
  // A null window, or one of another site, throws within `ifOpen` and is left alone.
  replaceGetter(HTMLIFrameElement.prototype, "contentWindow", enter)
  // Without a document this hands on undefined, which stands for the present realm, and that is
  // already marked as done.
  replaceGetter(HTMLIFrameElement.prototype, "contentDocument", (inner) => enter(inner?.defaultView))
  takeText(HTMLScriptElement.prototype, "src", "createScriptURL")
  for (const name of ["text", "textContent", "innerText"]) takeText(HTMLScriptElement.prototype, name, "createScript")

  const { createElement, createElementNS } = Document.prototype
  const withSecret = (element: Element): Element => {
    // The nonce is there from the start, before the caller adds text or inserts the element.
    if (element.localName === "style") setAttribute.call(element, "nonce", secret)
    return element
  }
  Object.assign(Document.prototype, {
    createElement(this: Document, ...args: Parameters<typeof createElement>) {
      return withSecret(createElement.apply(this, args))
    },
    createElementNS(this: Document, ...args: Parameters<typeof createElementNS>) {
      return withSecret(createElementNS.apply(this, args))
    },
  })

  Element.prototype.setAttribute = function (name, value) {
    const property = name.toLowerCase()
    // `style` goes through the object model, which the policy lets pass. `src` and `srcdoc` go to
    // the setters replaced above, and so through the trusted types.
    if (property === "style" && "style" in this) (this as HTMLElement).style.cssText = value
    else if (this instanceof HTMLScriptElement && property === "src") this.src = value
    else if (this instanceof HTMLIFrameElement && property === "srcdoc") this.srcdoc = value
    else setAttribute.call(this, name, value)
  }
}
