/** Rows that move among each other say who they are; everything else is known by its place. */
const keyOf = (node: Node): string =>
  node.nodeType === 1 ? ((node as Element).getAttribute("data-key") ?? (node as Element).id) : ""

const standsForOld = (fresh: Node): boolean => fresh.nodeType === 1 && (fresh as Element).hasAttribute("data-same")

const isSame = (old: Node, fresh: Node): boolean =>
  keyOf(old) === keyOf(fresh) && (old.nodeName === fresh.nodeName || standsForOld(fresh))

const keysIn = (parent: Node): Set<string> => {
  const keys = new Set<string>()
  for (let child = parent.firstChild; child !== null; child = child.nextSibling) keys.add(keyOf(child))
  return keys
}

/** The next old child that may still be needed; those that the new drawing lacks go. */
const skipGone = (parent: Node, from: Node | null, wanted: ReadonlySet<string>): Node | null => {
  let at = from
  while (at !== null && keyOf(at) !== "" && !wanted.has(keyOf(at))) {
    const after: Node | null = at.nextSibling
    parent.removeChild(at)
    at = after
  }
  return at
}

const followAttributes = (old: Element, fresh: Element): void => {
  for (const { name } of [...old.attributes]) if (!fresh.hasAttribute(name)) old.removeAttribute(name)
  for (const { name, value } of fresh.attributes) {
    if (old.getAttribute(name) === value) continue
    old.setAttribute(name, value)
    // What was typed stays until the till itself says something else.
    if (name === "value" && "value" in old) old.value = value
  }
}

type RowOf = (key: string) => string

/** An element that stands for an old one finds none where its surroundings are new, too: the row itself is drawn then. */
const drawRows = (fresh: Node, rowOf: RowOf): void => {
  if (fresh.nodeType !== 1) return
  const standing = standsForOld(fresh) ? [fresh as Element] : (fresh as Element).querySelectorAll("[data-same]")
  for (const one of standing) one.outerHTML = rowOf(keyOf(one))
}

const follow = (old: Node, fresh: Node, rowOf: RowOf): void => {
  if (old.nodeType !== 1) {
    if (old.nodeValue !== fresh.nodeValue) old.nodeValue = fresh.nodeValue
    return
  }
  followAttributes(old as Element, fresh as Element)
  followChildren(old, fresh, rowOf)
}

const followChildren = (parent: Node, fresh: Node, rowOf: RowOf): void => {
  const wanted = keysIn(fresh)
  const known = new Map<string, Node>()
  for (const child of parent.childNodes) if (keyOf(child) !== "") known.set(keyOf(child), child)
  let at: Node | null = parent.firstChild
  for (const next of [...fresh.childNodes]) {
    at = skipGone(parent, at, wanted)
    const old = keyOf(next) === "" ? at : (known.get(keyOf(next)) ?? null)
    if (old === null || !isSame(old, next)) {
      parent.insertBefore(next, at)
      drawRows(next, rowOf)
      continue
    }
    known.delete(keyOf(next))
    if (old === at) at = at.nextSibling
    else parent.insertBefore(old, at)
    if (!standsForOld(next)) follow(old, next, rowOf)
  }
  while (at !== null) {
    const after: Node | null = at.nextSibling
    parent.removeChild(at)
    at = after
  }
}

/** Stands for the element with this key as it is, or for its row where there is none. */
export const unchanged = (key: string): string => `<i data-key="${key}" data-same></i>`

/** Makes an element hold this markup; what was there already stays, with its focus, scroll position and animations. */
export const morph = (element: Element, markup: string, rowOf: RowOf): void => {
  const template = element.ownerDocument.createElement("template")
  template.innerHTML = markup
  followChildren(element, template.content, rowOf)
}
