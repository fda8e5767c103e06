import type { DevToolsSession } from "../devtools.ts"
import { unlessGone } from "../unless-gone.ts"

/** What Chromium gives every site without a question, except to those in a controlled frame. */
const FREE = [
  "screen-wake-lock",
  "accelerometer",
  "gyroscope",
  "magnetometer",
  "ambient-light-sensor",
  "persistent-storage",
  "clipboard-write",
  "pointer-lock",
  "background-sync",
  "payment-handler",
]

/** Holds for all sites in all partitions, as long as the session lives. */
export const grantFreePermissions = (browser: DevToolsSession): void => {
  for (const name of FREE)
    void unlessGone(browser.send("Browser.setPermission", { permission: { name }, setting: "granted" }, { timeout: 0 }))
}
