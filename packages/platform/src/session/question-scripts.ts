import { randomUUID } from "node:crypto"
import { SHOWN } from "../page/navigation/outside-address.ts"
import { floatVideos } from "../page/scripts/document/floating-video.ts"
import { watchCapture, watchMedia } from "../page/scripts/document/media.ts"
import type { PageScript } from "../page/scripts/page-scripts.ts"
import { LOCAL_HOST } from "./local-network.ts"
import { DOCUMENT_SCRIPT, RELAY_SCRIPT } from "./notifications/scripts.ts"
import { refuseWindows } from "./scripts/blocked-windows.ts"
import { answerWithoutPasswords } from "./scripts/credentials.ts"
import { comeForward } from "./scripts/forward.ts"
import { announceSteps } from "./scripts/history-steps.ts"
import { repeatLocalRequests } from "./scripts/local-requests.ts"
import { askForMachine } from "./scripts/machine.ts"
import { askForMedia } from "./scripts/media.ts"
import { openPort } from "./scripts/page-port.ts"
import { tellPermissionStates } from "./scripts/permission-states.ts"
import { placePopup } from "./scripts/popup-place.ts"
import { printInSight } from "./scripts/printing.ts"
import { relayQuestions, stayWithPages } from "./scripts/relay.ts"
import { NAMING, REPLACEMENTS_SCRIPT } from "./scripts/replacements.ts"
import { shareScreen } from "./scripts/screen.ts"
import { hideUnavailable } from "./scripts/unavailable.ts"

/** The scripts that have pages ask us, in the order in which they must run. `more` are the texts of further ones. */
export const questionScripts = (more: ReadonlyArray<string>): ReadonlyArray<PageScript> => {
  const handshake = JSON.stringify(randomUUID())
  const users = [
    askForMedia,
    tellPermissionStates,
    answerWithoutPasswords,
    refuseWindows,
    shareScreen,
    watchMedia,
    floatVideos,
    watchCapture,
    announceSteps,
    askForMachine,
    placePopup,
    comeForward,
    printInSight,
    hideUnavailable,
    ...more,
  ].map((use) => `(${use})(port)`)
  return [
    { world: "Isolated", source: `(${relayQuestions})(${handshake}); (${stayWithPages})(${SHOWN}); ${RELAY_SCRIPT}` },
    {
      world: "Main",
      source: `{
        ${REPLACEMENTS_SCRIPT}
        const port = (${openPort})(${handshake}, replace)
        if (port) { ${users.join("; ")}; (${repeatLocalRequests})(port, ${LOCAL_HOST}); ${DOCUMENT_SCRIPT}; install() }
      }${NAMING}`,
    },
  ]
}
