import { leadPagesAlone } from "./led-clients.ts"
import { leadToPages } from "./notification-clicks.ts"
import { hearOfNotifications, sendNotifications } from "./notifications.ts"
import { prepareReplacements } from "./replacements.ts"

/** Whether the worker's site may notify in some partition. */
declare const MAY_NOTIFY: boolean

// A worker that isn't set up yet lacks these globals: a broadcast would end its process.
if (globalThis.isSecureContext && globalThis.Notification) {
  const { replace, install } = prepareReplacements()
  leadPagesAlone(replace)
  if (MAY_NOTIFY) {
    sendNotifications(replace, hearOfNotifications(replace))
    leadToPages(replace)
  }
  install()
}
