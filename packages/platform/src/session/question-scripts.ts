import { randomUUID } from "node:crypto"
import type { PageScript } from "../page/page-scripts.ts"
import { watchBackToTab, watchCapture, watchMedia } from "../page/scripts/media.ts"
import { askForMedia } from "./scripts/media.ts"
import { askForNotifications } from "./scripts/notifications.ts"
import { openPort } from "./scripts/page-port.ts"
import { relayQuestions, stayWithPages } from "./scripts/relay.ts"
import { shareScreen } from "./scripts/screen.ts"

/** The scripts that have pages ask us, in the order in which they must run. */
export const questionScripts = (): ReadonlyArray<PageScript> => {
  const handshake = JSON.stringify(randomUUID())
  const users = [askForMedia, askForNotifications, shareScreen, watchMedia, watchBackToTab, watchCapture].map(
    (use) => `(${use})(port)`,
  )
  return [
    { world: "Isolated", source: `(${relayQuestions})(${handshake}); (${stayWithPages})()` },
    { world: "Main", source: `{ const port = (${openPort})(${handshake}); if (port) { ${users.join("; ")} } }` },
  ]
}
