const loaded = new WeakSet<Element>()

/**
 * Touching a frame that still loads would make its script context early, and the document that takes it over would go
 * unnoticed. So all that wants what is in a frame of the interface asks here.
 */
export const loadedDocument = (frame: Element | null): Document | undefined =>
  frame instanceof HTMLIFrameElement && loaded.has(frame) ? (frame.contentDocument ?? undefined) : undefined

export const loadedDocuments = (): ReadonlyArray<Document> =>
  [...document.querySelectorAll("iframe")].map(loadedDocument).filter((inner) => inner !== undefined)

export const isLoaded = (frame: Element): boolean => !(frame instanceof HTMLIFrameElement) || loaded.has(frame)

/** At once when it has loaded, and whenever it loads again. */
export const onLoad = (frame: HTMLIFrameElement, run: () => void): void => {
  if (loaded.has(frame)) run()
  frame.addEventListener("load", run)
}

export const markLoaded = (frame: HTMLIFrameElement): void => void loaded.add(frame)
