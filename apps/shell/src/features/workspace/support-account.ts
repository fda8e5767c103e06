import { type ProfileId, supportUrl } from "@ferrune/protocol"
import { Effect, Schema } from "effect"
import { callService, type FetchForProfile, readJson } from "./service-call.ts"

const MOST_BYTES = 2_097_152

export const Tenant = Schema.Struct({ id: Schema.String, label: Schema.String })
export const AccountScope = Schema.Struct({ all: Schema.Boolean, tenantId: Schema.String })

export const callSupport = (fetch: FetchForProfile, profile: ProfileId, path: string, body?: object) =>
  callService(fetch, profile, { url: supportUrl + path, maxBytes: MOST_BYTES, ...(body && { body }) })

/** Who is signed in to the support service, as far as the caller wants to know. Any other answer is no account. */
export const supportAccount = <S extends Schema.Top & { readonly DecodingServices: never }>(
  fetch: FetchForProfile,
  profile: ProfileId,
  shape: S,
) =>
  Effect.flatMap(callSupport(fetch, profile, "api/me"), (response) =>
    response.ok ? Effect.asSome(readJson(response, shape)) : Effect.succeedNone,
  )
