import { randomUUID } from "node:crypto"
import { leadToPages } from "../scripts/notification-clicks.ts"
import { relayNotifications } from "../scripts/notification-relay.ts"
import { askForNotifications, hearOfNotifications, sendNotifications } from "../scripts/notifications.ts"
import { NAMING, REPLACEMENTS_SCRIPT } from "../scripts/replacements.ts"

const CHANNEL = JSON.stringify(randomUUID())

export const RELAY_SCRIPT = `(${relayNotifications})(${CHANNEL})`

/** Needs `replace` and `port` around it. */
export const DOCUMENT_SCRIPT = `(${sendNotifications})(replace, ${CHANNEL}, (${askForNotifications})(port))`

/** Does nothing in a worker that isn't set up yet, and so lacks these globals: a broadcast would end its process. */
export const workerScript = (
  isGranted: boolean,
): string => `if (globalThis.isSecureContext && globalThis.Notification) {
  ${REPLACEMENTS_SCRIPT}
  (${sendNotifications})(replace, ${CHANNEL}, (${hearOfNotifications})(replace, ${CHANNEL}, ${isGranted}))
  ;(${leadToPages})(replace, ${CHANNEL})
  install()
}${NAMING}`
