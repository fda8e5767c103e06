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
