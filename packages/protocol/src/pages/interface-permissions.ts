/*
 * Turns a tab's state and a site's permissions into what the interface shows. One part judges a
 * tab's security from its address and certificate, another steps a permission's setting, and
 * permissionRequestText builds the words of a prompt.
 */
import type { Tab } from "../sidebar/sidebar.ts"
import type { AppLink, PermissionSetting, SitePermission } from "./permission.ts"
import type { SiteSecurity } from "./site.ts"

export const siteSecurityOf = (tab: Tab): SiteSecurity => {
  // The certificate matters only for https; any other scheme is "NotSecure" whatever the tab says
  // about it.
  if (!tab.url.startsWith("https://")) return "NotSecure"
  return tab.certificateError ? "CertificateError" : "Secure"
}

/**
 * A cycle, so that repeated steps come back to "Ask" after three.
 */
const nextSettings = { Ask: "Allow", Allow: "Block", Block: "Ask" } as const

export const nextPermissionSetting = (setting: PermissionSetting): PermissionSetting => nextSettings[setting]

/** What completes a prompt's sentence after the site and " wants to ". */
export const PERMISSION_PHRASES: Readonly<Record<SitePermission, string>> = {
  Camera: "use your camera",
  Microphone: "use your microphone",
  Location: "know your location",
  Notifications: "show notifications",
  Apps: "open a link in another app",
}

const linkPhrase = ({ scheme, app }: AppLink) =>
  app === null ? `open a ${scheme}: link in another app` : `open ${app}`

export const permissionRequestText = (
  permissions: ReadonlyArray<SitePermission>,
  link: AppLink | null = null,
): string => {
  // Camera and Microphone together become one phrase at the front, so with Location the text is
  // "use your camera and microphone and know your location".
  const asksBoth = permissions.includes("Camera") && permissions.includes("Microphone")
  const phrases = permissions
    .filter((permission) => !(asksBoth && (permission === "Camera" || permission === "Microphone")))
    .map((permission) => (permission === "Apps" && link !== null ? linkPhrase(link) : PERMISSION_PHRASES[permission]))
  if (asksBoth) phrases.unshift("use your camera and microphone")
  // The last phrase is joined by "and", the ones before it by commas; an empty list gives an empty
  // text.
  const last = phrases.pop() ?? ""
  return phrases.length === 0 ? last : `${phrases.join(", ")} and ${last}`
}
