import { unlessGone } from "./answers.ts"
import type { FrameTree, PageFrame } from "./frame-tree.ts"

const known = new WeakMap<PageFrame["ready"], number | undefined>()

/** The one place where a page's target lets its process id through: it begins the name of a search. */
const read = async ({ main, main: { session, ready } }: FrameTree): Promise<void> => {
  known.set(ready, undefined)
  await session.send("DOM.getDocument", { depth: 0 })
  const { searchId } = await session.send("DOM.performSearch", { query: "/html" })
  const id = Number.parseInt(searchId, 10)
  if (id > 0) known.set(main.ready, id)
  await session.send("DOM.discardSearchResults", { searchId })
}

/** The process that runs the page. It is asked for when someone wants to know, and answered from the next time on. */
export const processIdOf = (tree: FrameTree): number | undefined => {
  const { ready } = tree.main
  if (!known.has(ready)) void unlessGone(read(tree))
  return known.get(ready)
}
