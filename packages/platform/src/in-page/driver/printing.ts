import type {} from "./driver.ts"

/** With a frame from another site in it, Chromium never finishes a page's print preview: such frames stay blank on paper. */
export const leaveOutForeignFrames = (): void => {
  const { listen, push } = ferrune
  let hidings: ReadonlyArray<Animation> = []

  const framesIn = (root: Document | ShadowRoot): ReadonlyArray<HTMLIFrameElement> =>
    [...root.querySelectorAll("*")].flatMap((element) => {
      if (element instanceof HTMLIFrameElement) return [element]
      return element.shadowRoot ? framesIn(element.shadowRoot) : []
    })
  const show = () => {
    for (const hiding of hidings) hiding.cancel()
    hidings = []
  }
  // An animation changes nothing in the document.
  const hide = (frame: Element) => frame.animate({ visibility: ["hidden", "hidden"] }, { fill: "both" })

  listen(window, "beforeprint", () => {
    push("printing", true)
    show()
    hidings = framesIn(document)
      .filter(({ contentDocument }) => contentDocument === null)
      .map(hide)
  })
  listen(window, "afterprint", show)
}
