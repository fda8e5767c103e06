/*
 * Hides images that failed to load from a blocked address. The addresses gather in one global set:
 * the first call also starts listening for later failures, and further calls just add to the set
 * and check the images already there.
 */
import { ownGlobal } from "../../shared/own-global.ts"
import { withoutFragment } from "../../shared/without-fragment.ts"

declare global {
  var ferruneBlocked: Set<string> | undefined
}

/** A picture that was blocked takes no room, until it shows something else. */
export const fold = (urls: ReadonlyArray<string>): void => {
  const blocked = ownGlobal("ferruneBlocked") ?? new Set()
  for (const url of urls) blocked.add(url)
  const check = (picture: unknown) => {
    if (!(picture instanceof HTMLImageElement) || !blocked.has(withoutFragment(picture.currentSrc))) return
    picture.style.setProperty("display", "none", "important")
    picture.addEventListener("load", () => picture.style.removeProperty("display"), { once: true })
  }
  for (const picture of document.images) if (picture.complete && picture.naturalWidth === 0) check(picture)
  if (ownGlobal("ferruneBlocked")) return
  globalThis.ferruneBlocked = blocked
  // Error events of images don't bubble, so only the capture phase brings them to the document.
  document.addEventListener("error", ({ target }) => check(target), { capture: true })
}
