/*
 * Turns protocol values into the words and glyphs that the site controls show. The functions
 * depend on their arguments alone, so they can be tested without drawing.
 */
import type { Glyph } from "@ferrune/interface/kit"
import type { Boost, PermissionSetting, SiteCapture, SiteSecurity } from "@ferrune/protocol"

export const PERMISSION_SETTING_LABELS: Readonly<Record<PermissionSetting, string>> = {
  Ask: "Ask",
  Allow: "Allowed",
  Block: "Blocked",
}

type SecurityLabel = { readonly label: string; readonly title: string; readonly glyph: Glyph }

/**
 * A certificate error looks just like a plain insecure connection; only the title tells the two
 * apart.
 */
const securityLabels: Readonly<Record<SiteSecurity, SecurityLabel>> = {
  Secure: { label: "Secure", title: "Connected over HTTPS", glyph: "lock" },
  NotSecure: { label: "Not Secure", title: "Not connected over HTTPS", glyph: "unlocked" },
  CertificateError: {
    label: "Not Secure",
    title: "Its certificate is not trusted, and you chose to visit it anyway",
    glyph: "unlocked",
  },
}
export const siteSecurityLabel = (security: SiteSecurity): SecurityLabel => securityLabels[security]

/**
 * Names both halves of the result, so a partial failure isn't hidden: copied but not saved gives
 * "Copied, but Not Saved".
 */
export const captureLabel = ({ copied, saved }: Omit<SiteCapture, "id">): string => {
  if (copied) return saved ? "Copied, and Saved to Downloads" : "Copied, but Not Saved"
  return saved ? "Saved to Downloads, but Not Copied" : "Couldn’t Take a Screenshot"
}

export const boostCodeSummary = ({ css, js }: Pick<Boost, "css" | "js">): string => {
  // Blank code becomes an empty string here and is filtered out. CSS "p {}" with blank JavaScript
  // gives "CSS"; two blanks join to an empty string, which falls through to the invitation below.
  const kinds = [css.trim() && "CSS", js.trim() && "JavaScript"].filter((kind) => kind !== "")
  return kinds.join(" and ") || "Add CSS or JavaScript"
}
