import type { NativePage } from "../page.ts"
import type { PageFrame } from "./frame-tree.ts"

/** A document may print before it can have heard from the main process. */
const FORETOLD = `ferrune.receive("answer", { id: "driven", answer: "true" })`

/** What a page does at once for its user waits in the documents of one that a program drives. So they have to know. */
export const tellDriven = ({ isDriven, frame }: NativePage, documents: ReadonlyArray<PageFrame>): void => {
  frame?.tree.foretell(isDriven ? FORETOLD : undefined)
  for (const each of documents) frame?.tree.send(each, "answer", { id: "driven", answer: String(isDriven) })
}
