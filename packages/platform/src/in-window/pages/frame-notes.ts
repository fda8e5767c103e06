import { loadedDocuments } from "../documents.ts"
import { emit } from "../registry.ts"

const MOST_GONE = 20
let gone = 0

/**
 * In a window's history entry Chromium notes each page's frame for good, and writes all notes out whenever any page goes anywhere. A new
 * entry has those frames alone that are still there. It is made in a document of the interface: were it this one, all pages would lose
 * their zoom.
 */
export const dropNotes = (): void => {
  // An extension's popup goes back by the same history.
  if (++gone < MOST_GONE || document.querySelector(".extension-popup")) return
  const inner = loadedDocuments()[0]?.defaultView
  if (!inner) return
  gone = 0
  inner.history.pushState(null, "")
  emit("window.entered")
}
