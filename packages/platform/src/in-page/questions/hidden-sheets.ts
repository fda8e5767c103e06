/*
 * Leaves sheets whose media text is HIDDEN_MEDIA out of what a page reads from adoptedStyleSheets,
 * and keeps them through what it writes. Reads go through a proxy once a document holds such a
 * sheet; the setter and changes to the proxy both end in write.
 */
import { HIDDEN_MEDIA } from "../../shared/hidden-sheets.ts"
import type { Native, PagePort } from "../../shared/page-port.ts"

type Sheets = Array<CSSStyleSheet>

/** What extensions give a page lies in the document's own list, where the page neither finds nor drops it. */
export const hideSheets = ({ replace, apply }: PagePort): void => {
  const { defineProperty, getOwnPropertyDescriptor } = Reflect
  const accessor = (holder: object, name: string) =>
    getOwnPropertyDescriptor(holder, name) as { get: Native; set: Native }
  // Taken before the accessors are replaced below, or read and write would end up calling
  // themselves.
  const list = accessor(Document.prototype, "adoptedStyleSheets")
  const { get: mediaOf } = accessor(StyleSheet.prototype, "media")
  const { get: textOf } = accessor(MediaList.prototype, "mediaText")
  const isHidden = (sheet: unknown) => apply(textOf, apply(mediaOf, sheet, []), []) === HIDDEN_MEDIA

  // Defining an entry, unlike assigning it, runs no setter that a page put on Array.prototype.
  const add = (to: Sheets, value: unknown) =>
    defineProperty(to, to.length, { value, configurable: true, enumerable: true, writable: true })
  const read = (self: unknown, areHidden: boolean, into: Sheets = []): Sheets => {
    const all = apply(list.get, self, []) as Sheets
    into.length = 0
    for (let at = 0; at < all.length; at++) if (isHidden(all[at]) === areHidden) add(into, all[at])
    return into
  }
  const write = (self: unknown, sheets: unknown) => {
    // Noted first, since the next call drops them: with x hidden, setting [a, b] gives [a, b],
    // then [a, b, x].
    const hidden = read(self, true)
    apply(list.set, self, [sheets])
    const all = read(self, false)
    for (let at = 0; at < hidden.length; at++) add(all, hidden[at])
    if (hidden.length > 0) apply(list.set, self, [all])
  }

  /** Pages also change the list that they were given. */
  const viewOf = (self: object): Sheets =>
    new Proxy([] as Sheets, {
      // The target is refilled at each access, so a view that a page holds on to stays current.
      get: (target, key) => Reflect.get(read(self, false, target), key),
      set: (target, key, value) => {
        const isSet = Reflect.set(read(self, false, target), key, value)
        write(self, target)
        return isSet
      },
      deleteProperty: (target, key) => {
        // Only the last entry can go, as in pop: of [a, b], "1" is deleted and "0" refused.
        if (Number(key) !== read(self, false, target).length - 1) return false
        target.length -= 1
        write(self, target)
        return true
      },
    })
  const views = new WeakMap<object, Sheets>()

  replace(
    Document.prototype,
    "adoptedStyleSheets",
    (native, self) => {
      const document = self as object
      const view = views.get(document) ?? (read(document, true).length > 0 ? viewOf(document) : undefined)
      if (view) views.set(document, view)
      return view ?? apply(native, self, [])
    },
    "get",
  )
  replace(Document.prototype, "adoptedStyleSheets", (_, self, [sheets]) => write(self, sheets), "set")
}
