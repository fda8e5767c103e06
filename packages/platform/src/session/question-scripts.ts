import { randomUUID } from "node:crypto"
import { type PageScript, withValues } from "../page/scripts/page-scripts.ts"
import { MAIN_WORLD_SCRIPT, OWN_WORLD_SCRIPT } from "./document-scripts.ts"
import { CHANNEL, NAMING } from "./script-values.ts"

/** The scripts that have pages ask us. `more` are the texts of functions that get the port too. */
export const questionScripts = (more: ReadonlyArray<string>): ReadonlyArray<PageScript> => {
  const HANDSHAKE = randomUUID()
  const main = withValues({ HANDSHAKE, CHANNEL, NAMING }, MAIN_WORLD_SCRIPT)
  return [
    { world: "Isolated", source: withValues({ HANDSHAKE, CHANNEL }, OWN_WORLD_SCRIPT) },
    { world: "Main", source: `{const MORE=[${more.join()}];${main}}${NAMING}` },
  ]
}
