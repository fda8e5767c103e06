type Layer = HTMLDivElement

const root = document.documentElement
const ON_TOP = `position: fixed; z-index: 2147483647; box-sizing: content-box; inset: auto; width: auto; height: auto; \
margin: 0; padding: 0; border: 0; overflow: visible;`

// An id like "item-1234" is another one on the next visit.
const isLasting = (id: string) => id !== "" && !/\d{3}|^\d|[:.]/.test(id)

// A form gives the fields in it for its own properties of the same name.
const parentOf = (element: Element) =>
  document.evaluate("parent::*", element, null, XPathResult.FIRST_ORDERED_NODE_TYPE).singleNodeValue as Element | null

const partOf = (element: Element) => {
  const twins = [...(parentOf(element)?.children ?? [])].filter(({ tagName }) => tagName === element.tagName)
  const tag = CSS.escape(element.localName)
  return twins.length > 1 ? `${tag}:nth-of-type(${twins.indexOf(element) + 1})` : tag
}

const selectorOf = (picked: Element) => {
  const parts: Array<string> = []
  for (let element: Element | null = picked; element && element !== root; element = parentOf(element)) {
    const id = String(element.id)
    const byId = `#${CSS.escape(id)}`
    if (isLasting(id) && document.querySelectorAll(byId).length === 1) return [byId, ...parts].join(" > ")
    parts.unshift(partOf(element))
  }
  return parts.join(" > ")
}

const BOOST_COMES_WITHIN_MS = 1_000

/** Until the boost's own style does it, which alone can be taken back. */
const hideAtOnce = (picked: Element) => {
  const { style } = picked as HTMLElement
  const [value, priority] = [style.getPropertyValue("display"), style.getPropertyPriority("display")]
  style.setProperty("display", "none", "important")
  setTimeout(() => style.setProperty("display", value, priority), BOOST_COMES_WITHIN_MS)
}

declare global {
  /** Ends the picking. */
  var stopPicking: (() => void) | undefined
}

/** Lets the user point at an element and answers a selector for it, or null when it is stopped. */
export const pickElement = (): Promise<string | null> => {
  const [cover, outline, hint] = [0, 0, 0].map(() => document.createElement("div")) as [Layer, Layer, Layer]
  const own: ReadonlyArray<Element> = [cover, outline, hint]
  cover.style.cssText = `${ON_TOP} inset: 0; cursor: crosshair; background: transparent`
  outline.style.cssText = `${ON_TOP} display: none; pointer-events: none; border: 2px solid #ff3b30; \
border-radius: 3px; background: rgb(255 59 48 / 15%); transition: all 80ms ease-out`
  hint.style.cssText = `${ON_TOP} pointer-events: none; left: 50%; bottom: 24px; transform: translateX(-50%); \
padding: 8px 14px; border-radius: 999px; background: rgb(20 20 20 / 86%); color: white; white-space: nowrap; \
font: 500 13px/1.2 system-ui; box-shadow: 0 4px 16px rgb(0 0 0 / 25%)`
  hint.textContent = "Click an element to zap it · Esc when done"

  const elementAt = ({ clientX, clientY }: MouseEvent) =>
    document
      .elementsFromPoint(clientX, clientY)
      .find((element) => !own.includes(element) && element !== document.body && element !== root)

  return new Promise((resolve) => {
    const finish = (selector: string | null) => {
      for (const element of own) element.remove()
      resolve(selector)
    }
    globalThis.stopPicking = () => finish(null)

    cover.addEventListener("pointermove", (event) => {
      if (!event.isTrusted) return
      const box = elementAt(event)?.getBoundingClientRect()
      outline.style.display = box ? "block" : "none"
      if (!box) return
      const { left, top, width, height } = box
      Object.assign(outline.style, {
        left: `${left - 2}px`,
        top: `${top - 2}px`,
        width: `${width}px`,
        height: `${height}px`,
      })
    })
    cover.addEventListener("pointerdown", (event) => {
      event.preventDefault()
      event.stopPropagation()
      // The page may have scrolled since the pointer moved.
      const picked = event.isTrusted ? elementAt(event) : undefined
      if (picked === undefined) return
      hideAtOnce(picked)
      finish(selectorOf(picked))
    })
    // A modal dialog lets nothing outside it hear the pointer.
    const around = [...document.querySelectorAll("dialog:modal")].at(-1) ?? root
    around.append(...own)
    for (const element of [cover, outline, hint]) {
      element.popover = "manual"
      element.showPopover()
    }
  })
}
