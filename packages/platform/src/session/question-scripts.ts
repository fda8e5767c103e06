import { randomUUID } from "node:crypto"
import { type PageScript, withValues } from "../page/scripts/page-scripts.ts"
import type { DocumentScript } from "../script-call.ts"
import type { PagePort } from "../shared/page-port.ts"
import { MAIN_WORLD_SCRIPT, OWN_WORLD_SCRIPT } from "./document-scripts.ts"
import { CHANNEL, NAMING } from "./script-values.ts"

/** A script of the application's that has pages ask. */
export type QuestionScript = DocumentScript<{ readonly usePort: (port: PagePort) => void }>

/** The scripts that have pages ask us. */
export const questionScripts = (more: ReadonlyArray<QuestionScript>): ReadonlyArray<PageScript> => {
  const HANDSHAKE = randomUUID()
  const main = withValues({ HANDSHAKE, CHANNEL, NAMING }, MAIN_WORLD_SCRIPT)
  return [
    { world: "Isolated", source: withValues({ HANDSHAKE, CHANNEL }, OWN_WORLD_SCRIPT) },
    { world: "Main", source: `{const MORE=[${more.join()}];${main}}${NAMING}` },
  ]
}
