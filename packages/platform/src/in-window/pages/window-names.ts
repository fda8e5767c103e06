import { register } from "../registry.ts"
import { frameOf } from "./shown-frames.ts"

const ERR_ABORTED = -3

/** Takes the name from a window that is about to get another document. If none comes, the present one has it back. */
const unname = async ({ frame }: { frame: string }): Promise<void> => {
  const element = frameOf(frame)
  const name = element.getAttribute("name")
  if (!name) return
  const settled = new AbortController()
  const settle = (event: Event): void => {
    const { isTopLevel, code } = event as Event & { isTopLevel: boolean; code?: number }
    if (!isTopLevel) return
    settled.abort()
    if (code === ERR_ABORTED) element.setAttribute("name", name)
  }
  for (const type of ["loadcommit", "loadabort"]) element.addEventListener(type, settle, settled)
  element.setAttribute("name", "")
  // Chromium takes one after the other.
  await element.getZoom()
}

export const functions = register({ "pages.unname": unname })
