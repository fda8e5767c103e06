import { Schema } from "effect"

export const Cookie = Schema.Struct({
  url: Schema.String,
  name: Schema.String,
  value: Schema.String,
  /** Absent for a host-only cookie. */
  domain: Schema.optionalKey(Schema.String),
  path: Schema.String,
  secure: Schema.Boolean,
  httpOnly: Schema.Boolean,
  /** Seconds since 1970; absent for a session cookie. */
  expirationDate: Schema.optionalKey(Schema.Finite),
  sameSite: Schema.Literals(["unspecified", "no_restriction", "lax", "strict"]),
})
export type Cookie = typeof Cookie.Type

export const decodeCookies = Schema.decodeUnknownEffect(Schema.Array(Cookie))
