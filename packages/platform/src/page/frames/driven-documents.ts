import type { NativePage } from "../page.ts"
import type { PageFrame } from "./frame-tree.ts"

/** What a page does at once for its user waits in the documents of one that a program drives. So they have to know. */
export const tellDriven = ({ isDriven, frame }: NativePage, documents: ReadonlyArray<PageFrame>): void => {
  for (const each of documents) frame?.tree.send(each, "answer", { id: "driven", answer: String(isDriven) })
}
