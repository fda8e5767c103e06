import { loadedDocuments } from "./documents.ts"

const meta = Object.assign(document.createElement("meta"), { name: "theme-color" })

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
  if (!color || color === meta.content) return
  meta.content = color
  document.head.append(meta)
  document.documentElement.style.background = color
}
