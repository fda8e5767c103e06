import type { Page } from "@ferrune/engine"

interface HeldPage {
  readonly objects: () => Promise<boolean>
  /** Asks the user whether to leave it. */
  readonly ask: () => Promise<boolean>
}

/** Nothing for a page that is gone, or whose engine can't tell. */
export const heldPage = (page: Page | undefined, ask: HeldPage["ask"]): ReadonlyArray<HeldPage> =>
  page?.objectsToClosing && !page.isDestroyed() ? [{ objects: page.objectsToClosing, ask }] : []

/** Asks the user about each page that objects, until one is to stay. */
export const mayLeaveAll = async (held: ReadonlyArray<HeldPage>): Promise<boolean> => {
  const objections = await Promise.all(held.map(({ objects }) => objects()))
  for (const [index, { ask }] of held.entries()) if (objections[index] && !(await ask())) return false
  return true
}

/**
 * Whether a window may end now, for its guards. If not, the user is asked about each page that objects, and once they leave all
 * of them, `end` runs and is let through.
 */
export const makeLeavingGuard = (pages: () => ReadonlyArray<HeldPage>, end: () => void): (() => boolean) => {
  let isAsking = false
  let isAgreed = false

  const ask = async (held: ReadonlyArray<HeldPage>) => {
    if (!(await mayLeaveAll(held))) return
    isAgreed = true
    end()
    isAgreed = false
  }

  return () => {
    const held = isAgreed ? [] : pages()
    if (held.length === 0) return true
    if (!isAsking)
      void ask(held).finally(() => {
        isAsking = false
      })
    isAsking = true
    return false
  }
}
