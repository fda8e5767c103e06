import type { NativePage } from "../page.ts"
import type { PageFrame } from "./frame-tree.ts"

/** A document may print before it can have heard from the main process. */
const foretold = (id: string) => `ferrune.receive("answer", { id: "${id}", answer: "true" })`

/**
 * What a page does at once for its user waits in the documents of one that a program drives, and questions wait where too many
 * were turned away. Steps through the history are ours where Chromium holds only a part of it. So they have to know.
 */
export const tellStanding = (
  { isDriven, turnedAway, navigation, frame }: NativePage,
  documents: ReadonlyArray<PageFrame>,
): void => {
  const standing = { driven: isDriven, silenced: turnedAway.isOver, longer: navigation.history.isLonger }
  const holding = Object.entries(standing).flatMap(([id, holds]) => (holds ? foretold(id) : []))
  frame?.tree.foretell(holding.length > 0 ? holding.join("\n") : undefined)
  for (const each of documents)
    for (const [id, holds] of Object.entries(standing)) frame?.tree.send(each, "answer", { id, answer: String(holds) })
}
