import { Schema } from "effect"
import { Boost } from "./boost.ts"
import { SitePermissions } from "./permission.ts"

/** What became of a picture that the site controls took of the page; a new one has a new id. */
export const SiteCapture = Schema.Struct({ id: Schema.Int, copied: Schema.Boolean, saved: Schema.Boolean })
export type SiteCapture = typeof SiteCapture.Type

export const Site = Schema.Struct({
  origin: Schema.NullOr(Schema.String),
  permissions: SitePermissions,
  muted: Schema.Boolean,
  zoom: Schema.Int,
  boostHost: Schema.NullOr(Schema.String),
  boost: Schema.NullOr(Boost),
  capture: Schema.optionalKey(SiteCapture),
})
export type Site = typeof Site.Type

export const SiteSecurity = Schema.Literals(["Secure", "NotSecure", "CertificateError"])
export type SiteSecurity = typeof SiteSecurity.Type
