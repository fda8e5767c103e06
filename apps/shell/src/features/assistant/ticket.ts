/*
 * Handles a support request in two steps: the first names the destination and returns a key for
 * it, the second brings that key back to have the text sent. Both look the account up afresh and,
 * if a workspace is given, confirm that it belongs to the same organisation. A check that fails
 * raises a `Refusal`, whose message the user reads as it stands. Other failures get a fixed
 * sentence, which depends on whether sending had begun.
 */
import { createHash } from "node:crypto"
import { type AgencyRequest, type ProfileId, supportUrl } from "@ferrune/protocol"
import { Effect, Schema } from "effect"
import { callService, type FetchForProfile, managementApi, readJson } from "../workspace/service-call.ts"
import { signedInScope } from "../workspace/site-key.ts"
import { AccountScope, callSupport, Tenant } from "../workspace/support-account.ts"
import { done, type Outcome, refused } from "./outcome.ts"

const PATIENCE_MS = 12_000
const MOST_BYTES = 2_097_152
const UNCONFIRMED = "Envoi non confirmé. Consultez Support avant de réessayer."

/**
 * `signedIn` must be literally true, so the answer for a visitor fails to decode and is refused.
 */
const Account = Schema.Struct({
  signedIn: Schema.Literal(true),
  user: Schema.Struct({ id: Schema.String, email: Schema.String }),
  tenant: Tenant,
  scope: AccountScope,
})
type Account = typeof Account.Type

/**
 * The id becomes part of the address given to the user, so only letters, digits, "_" and "-" are
 * accepted, 140 at most.
 */
const Created = Schema.Struct({
  ok: Schema.Literal(true),
  thread: Schema.Struct({ id: Schema.String.check(Schema.isPattern(/^[\w-]{1,140}$/)) }),
})

/** Why nothing can be sent, in the words that the user reads. */
class Refusal extends Schema.TaggedError<Refusal>()("Refusal", { message: Schema.String }) {}

const refuse = (message: string) => Effect.fail(new Refusal({ message }))

const findAccount = Effect.fnUntraced(function* (fetch: FetchForProfile, profile: ProfileId) {
  const response = yield* callSupport(fetch, profile, "api/me")
  if (!response.ok) return yield* refuse("Connectez-vous à Support dans ce profil.")
  const account = yield* Effect.catch(readJson(response, Account), () => refuse("Compte Support indisponible."))
  const { tenant, user, scope } = account
  // The account must act for exactly its own organisation. One that covers all of them, or is
  // switched to another, leaves the destination unclear.
  if (tenant.id === "" || user.id === "" || scope.all || scope.tenantId !== tenant.id) {
    return yield* refuse("Sélectionnez votre propre organisation dans Support.")
  }
  return account
})

/** The workspace must belong to the organisation that the request goes to. */
const confirmWorkspace = Effect.fnUntraced(function* (
  fetch: FetchForProfile,
  profile: ProfileId,
  scope: string,
  { tenant }: Account,
) {
  // Only the scope in the answer matters here: it tells which organisation and workspace the
  // Manage session is in.
  const response = yield* callService(fetch, profile, {
    url: managementApi("notifications"),
    scope,
    maxBytes: MOST_BYTES,
  })
  if (!response.ok) return yield* refuse("Vérifiez la connexion Manage.")
  const signedIn = yield* Effect.catch(readJson(response, Schema.Struct({ scope: Schema.String })), () =>
    refuse("Espace non confirmé."),
  )
  const { organisation, key } = signedInScope(signedIn.scope)
  // Both parts must match: the organisation that of the Support account, the key the workspace
  // that the request names.
  if (organisation !== tenant.id || key !== scope) {
    return yield* refuse("L’espace Manage et le compte Support ne correspondent pas.")
  }
})

/** Names one person of one organisation in one profile and workspace. */
const recipientKey = (profile: ProfileId, scope: string, { tenant, user }: Account): string =>
  createHash("sha256")
    .update(JSON.stringify([profile, scope, tenant.id, user.id]))
    .digest("hex")

const send = (fetch: FetchForProfile, profile: ProfileId, subject: string, text: string) =>
  Effect.gen(function* () {
    const response = yield* callSupport(fetch, profile, "api/espace", { op: "new", lang: "fr", subject, text })
    // These two statuses mean that the request was turned down. Any other failing status leaves
    // open whether a thread was created, so the user is told to look first.
    if (response.status === 401 || response.status === 403) return refused("Envoi refusé par Support.")
    if (!response.ok) return refused(UNCONFIRMED)
    // A successful status with an unreadable body fails here, and `ticket` then reports the
    // sending as unconfirmed.
    const { thread } = yield* readJson(response, Created)
    return done("Demande créée.", `${supportUrl}espace/t/${thread.id}`)
  })

/**
 * Tells where a support request would go, or sends it there once the user has confirmed that. When it isn't known whether
 * it arrived, the user is asked to look before another try.
 */
export const ticket = (
  fetch: FetchForProfile,
  profile: ProfileId,
  request: AgencyRequest,
  isCurrent: () => boolean,
): Effect.Effect<Outcome> => {
  // Kept outside the effect so that the handler at the end can see how far it got.
  let isSent = false
  const subject = request.subject?.trim() ?? ""
  const text = request.text?.trim() ?? ""
  // Only sending needs a subject and a text; the destination can be asked for before either is
  // written.
  const isBlank = request.op === "Ticket" && (subject === "" || text === "")
  const changed = refused("Compte ou onglet modifié. Vérifiez la destination.")
  if (isBlank) return Effect.succeed(changed)
  return Effect.gen(function* () {
    const account = yield* findAccount(fetch, profile)
    if (request.scope !== "") yield* confirmWorkspace(fetch, profile, request.scope, account)
    const key = recipientKey(profile, request.scope, account)
    const { tenant, user } = account
    // The key travels as the value and must come back as `recipient` when the user confirms.
    if (request.op !== "Ticket") return done(`${tenant.label || tenant.id} · ${user.email}`, key)
    // The key changes with the profile, workspace, organisation or person, so a confirmation holds
    // for that one destination. `isCurrent` is asked last, as the checks above took time.
    if (request.recipient !== key || !isCurrent()) return changed
    // Set before the call, since a timeout during it can't tell whether the request arrived. The
    // 12 seconds cover checks and sending together: after 9 seconds of checks, 3 are left to send.
    isSent = true
    return yield* send(fetch, profile, subject, text)
  }).pipe(
    Effect.timeout(PATIENCE_MS),
    Effect.catch((failure) => {
      if (isSent) return Effect.succeed(refused(UNCONFIRMED))
      // A timeout or a network failure before sending has another tag, and gets the general
      // sentence.
      return Effect.succeed(refused(failure._tag === "Refusal" ? failure.message : "Vérification indisponible."))
    }),
  )
}
