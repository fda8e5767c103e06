import { loadedDocuments } from "./documents.ts"
import { emit } from "./registry.ts"

/** The document may have come with the colour of the last start. */
const edgeColor = (): HTMLMetaElement =>
  document.querySelector<HTMLMetaElement>("meta[name=theme-color]") ??
  document.head.appendChild(Object.assign(document.createElement("meta"), { name: "theme-color" }))

let last: string | undefined

/** What the interface documents of this window derive their colours from. */
export const themedElement = (): Element | undefined => {
  for (const inner of loadedDocuments()) {
    const themed = inner.querySelector(".theme")
    if (themed) return themed
  }
  return undefined
}

/**
 * Chromium draws an edge around the content to resize the window by, and an empty window until there is content. Both take
 * the colour of the interface's theme.
 */
export const colorEdge = (): void => {
  const themed = themedElement()
  const color = themed && getComputedStyle(themed).getPropertyValue("--backdrop-solid")
  if (!color || color === last) return
  last = color
  edgeColor().content = color
  document.documentElement.style.background = color
  emit("window.ground", color)
}
