import { randomUUID } from "node:crypto"
import type { PageScript } from "../page/page-scripts.ts"
import { askFirst, relayQuestions } from "./scripts/ask-first.ts"

/** The scripts that have pages ask us, in the order in which they must run. */
export const questionScripts = (): ReadonlyArray<PageScript> => {
  const handshake = JSON.stringify(randomUUID())
  return [
    { world: "Isolated", source: `(${relayQuestions.toString()})(${handshake})` },
    { world: "Main", source: `(${askFirst.toString()})(${handshake})` },
  ]
}
