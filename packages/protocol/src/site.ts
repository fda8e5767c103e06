import { Schema } from "effect"
import { Boost } from "./boost.ts"
import { SitePermissions } from "./permission.ts"

export const Site = Schema.Struct({
  origin: Schema.NullOr(Schema.String),
  permissions: SitePermissions,
  muted: Schema.Boolean,
  zoom: Schema.Int,
  boostHost: Schema.NullOr(Schema.String),
  boost: Schema.NullOr(Boost),
})
export type Site = typeof Site.Type

export const SiteSecurity = Schema.Literals(["Secure", "NotSecure", "CertificateError"])
export type SiteSecurity = typeof SiteSecurity.Type
