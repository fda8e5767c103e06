import { randomUUID } from "node:crypto"
import { callOf } from "@ferrune/platform/script-call"
import type { LoadedExtension } from "../extension/loaded-extension.ts"
import { matchesPattern } from "../shared/match-pattern.ts"
import { conditionOf } from "./condition.ts"
import { MESSAGING_SCRIPT } from "./document-scripts.ts"
import { withBootstrap } from "./early-script.ts"
import type { EarlyScript } from "./early-scripts.ts"
import { fromManifest } from "./page-script.ts"
import { worldOf } from "./world.ts"

/** Only pages that may send to an extension learn it. */
const EVENT = randomUUID()

const patternsOf = ({ manifest }: LoadedExtension) => manifest.externally_connectable?.matches ?? []

/** Whether the extension lets this page send messages to it. */
export const isConnectable = (extension: LoadedExtension, url: string): boolean =>
  patternsOf(extension).some((pattern) => matchesPattern(pattern, url))

/** What lets pages send messages to the extension: a part that they see, and the extension's own beside it. */
export const connectableScripts = (extension: LoadedExtension, bootstrap: string): ReadonlyArray<EarlyScript> => {
  const matches = patternsOf(extension)
  if (matches.length === 0) return []
  const condition = conditionOf(fromManifest({ matches, all_frames: true }, 0).scope, [])
  const ids = [...new Set([extension.nativeId, extension.id])]
  return [
    {
      condition,
      parts: [withBootstrap(bootstrap), `ferruneContent.hearPage("${EVENT}")`],
      inPage: callOf(MESSAGING_SCRIPT, "offerMessaging", EVENT, ids),
      worldName: worldOf(extension),
    },
  ]
}
