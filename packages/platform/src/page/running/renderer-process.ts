import { setTimeout } from "node:timers/promises"
import type { DevTools, DevToolsSession } from "../../devtools.ts"
import { unlessGone } from "../../unless-gone.ts"
import type { FrameDocument } from "../frames/frame-document.ts"
import type { FrameTree } from "../frames/frame-tree.ts"

const known = new WeakMap<FrameDocument, number | undefined>()

/** The one place where a target lets its process id through: it begins the name of a search. */
export const readProcessId = async (session: DevToolsSession): Promise<number | undefined> => {
  const [, { searchId }] = await Promise.all([
    session.send("DOM.getDocument", { depth: 0 }),
    session.send("DOM.performSearch", { query: "/html" }),
  ])
  await session.send("DOM.discardSearchResults", { searchId })
  return Number.parseInt(searchId, 10) || undefined
}

const read = async ({ main, main: { session, document } }: FrameTree): Promise<void> => {
  known.set(document, undefined)
  const id = await readProcessId(session)
  if (id !== undefined) known.set(main.document, id)
}

/** The process that runs the page. The first call only begins to look for it, and later ones get the answer. */
export const processIdOf = (tree: FrameTree): number | undefined => {
  const { document } = tree.main
  if (!known.has(document)) void unlessGone(read(tree))
  return known.get(document)
}

/** A trace first waits some ten seconds for a process that hangs. */
const TRACE_PATIENCE_MS = 30_000
const traced = new WeakMap<FrameDocument, Promise<number | undefined>>()

interface TraceEvent {
  readonly name?: string
  readonly args?: { readonly data?: { readonly frames?: ReadonlyArray<{ frame: string; processId?: number }> } }
}

const trace = async (devtools: DevTools, targetId: string): Promise<number | undefined> => {
  const session = await devtools.attach(targetId)
  const found = Promise.withResolvers<number | undefined>()
  session.on<{ value: ReadonlyArray<TraceEvent> }>("Tracing.dataCollected", ({ value }) => {
    const frames = value.find(({ name }) => name === "TracingStartedInBrowser")?.args?.data?.frames
    if (frames) found.resolve(frames.find(({ frame }) => frame === targetId)?.processId)
  })
  try {
    const traceConfig = { includedCategories: ["disabled-by-default-devtools.timeline"], excludedCategories: ["*"] }
    await session.send("Tracing.start", { traceConfig }, { timeout: TRACE_PATIENCE_MS })
    await session.send("Tracing.end")
    return await Promise.race([found.promise, setTimeout(TRACE_PATIENCE_MS, undefined, { ref: false })])
  } finally {
    void session.detach()
  }
}

/** The process of a page that answers nothing. */
export const findSilentProcess = async (devtools: DevTools, { main }: FrameTree): Promise<number | undefined> => {
  const { document } = main
  const found = known.get(document) ?? traced.get(document) ?? unlessGone(trace(devtools, main.id))
  if (typeof found === "number") return found
  traced.set(document, found)
  const id = await found
  if (id === undefined) traced.delete(document)
  return document.isHere ? id : undefined
}
