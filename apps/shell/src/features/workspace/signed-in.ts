import type { ProfileId } from "@ferrune/protocol"
import { Effect, Schema } from "effect"
import { callService, type FetchForProfile, managementApi, readJson } from "./service-call.ts"
import { signedInScope } from "./site-key.ts"

const MOST_BYTES = 2_097_152
const Signed = Schema.Struct({ scope: Schema.String })

/** The management service doesn't know the user. */
export class SignedOut extends Schema.TaggedError<SignedOut>()("SignedOut", {}) {}
/** It is signed in to another workspace than the one asked for, or to none. */
class WrongWorkspace extends Schema.TaggedError<WrongWorkspace>()("WrongWorkspace", {}) {}
/** It was signed in to something else before than after. */
class WorkspaceChanged extends Schema.TaggedError<WorkspaceChanged>()("WorkspaceChanged", {}) {}

/** The organisation that the management service is signed in to, and its whole word for organisation and workspace. */
const signedInTo = Effect.fnUntraced(function* (fetch: FetchForProfile, profile: ProfileId, scope: string) {
  const response = yield* callService(fetch, profile, {
    url: managementApi("notifications"),
    scope,
    maxBytes: MOST_BYTES,
  })
  if (!response.ok) return yield* new SignedOut()
  const { scope: whole } = yield* readJson(response, Signed)
  const { organisation, key } = signedInScope(whole)
  if (organisation === "" || (scope !== "" && key !== scope)) return yield* new WrongWorkspace()
  return { whole, organisation }
})

/** Does the work between two looks at the sign-in, so that all of it belongs to one workspace. */
export const whileSignedIn = Effect.fnUntraced(function* <Result, Failure>(
  fetch: FetchForProfile,
  profile: ProfileId,
  scope: string,
  work: (organisation: string) => Effect.Effect<Result, Failure>,
) {
  const before = yield* signedInTo(fetch, profile, scope)
  const result = yield* work(before.organisation)
  const after = yield* signedInTo(fetch, profile, scope)
  if (after.whole !== before.whole) return yield* new WorkspaceChanged()
  return result
})
