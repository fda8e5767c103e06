/** What takes an address, or a text with some in it: a property, or the argument of a function. */
const PLACES: ReadonlyArray<readonly [owner: object, name: string, argument?: number]> = [
  [HTMLImageElement.prototype, "src"],
  [HTMLScriptElement.prototype, "src"],
  [HTMLIFrameElement.prototype, "src"],
  [HTMLMediaElement.prototype, "src"],
  [HTMLLinkElement.prototype, "href"],
  [Element.prototype, "innerHTML"],
  [ShadowRoot.prototype, "innerHTML"],
  [Element.prototype, "insertAdjacentHTML", 1],
  [Element.prototype, "setAttribute", 1],
  [XMLHttpRequest.prototype, "open", 1],
  [globalThis, "fetch", 0],
]

/** Extensions also write the address of a file by hand. In a page only the one that `getURL` gives leads there. */
export const mendAddresses = (own: string, files: string): void => {
  const mend = (value: unknown) => (typeof value === "string" ? value.replaceAll(own, files) : value)
  for (const [owner, name, argument] of PLACES) {
    const { value, set, ...found } = Object.getOwnPropertyDescriptor(owner, name)!
    const mended =
      argument === undefined
        ? {
            set(text: unknown) {
              set!.call(this, mend(text))
            },
          }
        : {
            value(...args: Array<unknown>) {
              return value.apply(this, args.with(argument, mend(args[argument])))
            },
          }
    Object.defineProperty(owner, name, { ...found, ...mended })
  }
}
