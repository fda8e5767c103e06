import { register } from "../registry.ts"
import { frameOf, frames } from "./shown-frames.ts"

interface Wish {
  readonly frame: string
  /** Without a size the page goes back to its place. */
  readonly size?: { readonly width: number; readonly height: number }
  /** What the user sees there meanwhile. */
  readonly still?: string
}

const stills = new WeakMap<HTMLElement, HTMLImageElement>()

/** A page that has closed meanwhile took it along. */
const removeStill = ({ frame }: { frame: string }): void => {
  const page = frames.get(frame)
  if (page) stills.get(page)?.remove()
}

const showStill = async (page: HTMLElement, address: string): Promise<void> => {
  const still = new Image()
  still.src = address
  await still.decode()
  still.className = "view"
  still.style.cssText = page.style.cssText
  stills.get(page)?.remove()
  stills.set(page, still)
  page.after(still)
  page.addEventListener("removed", () => still.remove(), { once: true })
}

/** Has a page drawn at that size, out of sight. */
const enlarge = async ({ frame, size, still }: Wish): Promise<void> => {
  const page = frameOf(frame)
  if (still !== undefined) await showStill(page, still)
  page.style.setProperty("--whole-width", `${size?.width}px`)
  page.style.setProperty("--whole-height", `${size?.height}px`)
  for (const name of ["offscreen", "whole"]) page.classList.toggle(name, size !== undefined)
}

export const functions = register({ "pages.enlarge": enlarge, "pages.removeStill": removeStill })
