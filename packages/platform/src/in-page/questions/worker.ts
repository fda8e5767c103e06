import { leadToPages } from "./notification-clicks.ts"
import { hearOfNotifications, sendNotifications } from "./notifications.ts"
import { prepareReplacements } from "./replacements.ts"

// A worker that isn't set up yet lacks these globals: a broadcast would end its process.
if (globalThis.isSecureContext && globalThis.Notification) {
  const { replace, install } = prepareReplacements()
  sendNotifications(replace, hearOfNotifications(replace))
  leadToPages(replace)
  install()
}
