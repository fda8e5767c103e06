/*
 * Collects what the home page shows: the person, the workspaces and, on demand, today's meetings
 * and tasks. Everything runs inside `whileSignedIn`, which supplies the organisation, and is
 * fetched at the same time. The texts come out of page markup through the page marker functions.
 */
import type { ProfileId } from "@ferrune/protocol"
import { Effect, Option, Schema } from "effect"
import { managementPage } from "../management-page.ts"
import type { FetchForProfile } from "../service-call.ts"
import { whileSignedIn } from "../signed-in.ts"
import { AccountScope, supportAccount, Tenant } from "../support-account.ts"
import { directoryRows, pageText, todaySummary } from "./page-markers.ts"

/**
 * One limit for the sign-in check and all requests together; when it runs out the whole effect
 * fails, without partial data.
 */
const PATIENCE = "11 seconds"

/**
 * `signedIn` must be literally true, so an answer for a signed-out user doesn't decode as an
 * account.
 */
const Account = Schema.Struct({
  signedIn: Schema.Literal(true),
  role: Schema.String,
  user: Schema.Struct({ name: Schema.String, firstName: Schema.String }),
  tenant: Tenant,
  scope: AccountScope,
})

/**
 * `pageText` trims, so a name of blanks alone falls back to the first name.
 */
const personOf = ({ user, tenant, role }: typeof Account.Type) => ({
  name: pageText(user.name) || pageText(user.firstName),
  organisation: pageText(tenant.label),
  role: pageText(role),
})

/** Who is signed in to support, when that is for the same organisation. */
const findPerson = Effect.fnUntraced(
  function* (fetch: FetchForProfile, profile: ProfileId, organisation: string) {
    const account = Option.getOrUndefined(yield* supportAccount(fetch, profile, Account))
    if (account === undefined) return null
    const { tenant, scope } = account
    // Three things must agree: the scope is a single tenant, it is the account's own, and it is
    // the organisation of this workspace. A failed lookup also ends as null, so the greeting loses
    // only its name.
    return scope.all || scope.tenantId !== tenant.id || tenant.id !== organisation ? null : personOf(account)
  },
  Effect.catch(() => Effect.succeed(null)),
)

/** What the home page greets with. `day` adds the meetings and tasks of today. */
export const homeData = (fetch: FetchForProfile, profile: ProfileId, scope: string, day: boolean) =>
  whileSignedIn(fetch, profile, scope, (organisation) => {
    const page = (path: string) => managementPage(fetch, profile, scope, path)
    const pageOfDay = (path: string) => (day ? page(path) : Effect.succeed(""))
    return Effect.all(
      {
        person: findPerson(fetch, profile, organisation),
        spaces: Effect.map(page("/manage/switch?all=1"), directoryRows),
        calendar: pageOfDay("/manage/crm/calendar?view=day"),
        tasks: pageOfDay("/manage/crm/tasks"),
      },
      { concurrency: "unbounded" },
    )
  }).pipe(
    Effect.map(({ person, spaces, calendar, tasks }) => ({ person, spaces, ...todaySummary(calendar, tasks) })),
    Effect.timeout(PATIENCE),
  )
