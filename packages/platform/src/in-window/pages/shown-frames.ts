import type { ControlledFrame } from "./pages.ts"

/** The frames of the pages in this window, by name. */
export const frames = new Map<string, ControlledFrame>()

export const frameOf = (frame: string): ControlledFrame => {
  const element = frames.get(frame)
  if (element === undefined) throw new Error(`There is no frame ${frame}`)
  return element
}

export const frameNameOf = (element: Element | null): string | undefined =>
  [...frames].find(([, other]) => other === element)?.[0]

/**
 * Settles when the page's process has had a turn. A refusal, as by an error page, is as good as an answer. A script would
 * count for the page as a click of its user.
 */
export const hasHadTurn = (page: ControlledFrame): Promise<unknown> => page.insertCSS({ code: " " }).catch(() => {})
