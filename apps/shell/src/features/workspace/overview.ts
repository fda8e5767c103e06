import { manageOrigin, type ProfileId, scopedLink, supportUrl } from "@ferrune/protocol"
import { Effect, Option, Schema } from "effect"
import { managementPage } from "./management-page.ts"
import { type FetchForProfile, readJson } from "./service-call.ts"
import { whileSignedIn } from "./signed-in.ts"
import { AccountScope, callSupport, supportAccount } from "./support-account.ts"

const PATIENCE = "10.5 seconds"

const LISTS = [
  { path: "/manage/accounting/invoicing/invoices?status=OVERDUE", title: "Factures en retard" },
  { path: "/manage/accounting/invoicing/invoices?status=SENT", title: "Factures envoyées" },
  { path: "/manage/crm/projects?status=ACTIVE", title: "Projets actifs" },
]

const Account = Schema.Struct({
  signedIn: Schema.Literal(true),
  tenant: Schema.Struct({ id: Schema.String }),
  scope: AccountScope,
})

const Requests = Schema.Struct({ tenantId: Schema.String, threads: Schema.Array(Schema.Unknown) })

export interface OverviewRow {
  readonly title: string
  readonly url: string
  /** Null when it can't be told. */
  readonly count: number | null
}

/** The number of rows that a list page of the management app shows, or null when it shows no list. */
export const visibleList = (page: string): number | null => {
  if (!page.includes("data-mng-listbody")) return null
  const rows = page.matchAll(/<tr\b[^<>]*\sclass=(?:"([^"<>]*)"|'([^'<>]*)')/gi)
  const isListed = ([, double, single]: RegExpExecArray) => (double ?? single ?? "").split(/\s+/).includes("mng-tr")
  return [...rows].filter(isListed).length || null
}

const openRequests = Effect.fnUntraced(
  function* (fetch: FetchForProfile, profile: ProfileId, organisation: string) {
    const account = Option.getOrUndefined(yield* supportAccount(fetch, profile, Account))
    if (account === undefined || account.scope.all) return null
    if (account.tenant.id !== organisation || account.scope.tenantId !== organisation) return null
    const response = yield* callSupport(fetch, profile, "api/espace")
    const { tenantId, threads } = yield* readJson(response, Requests)
    return response.ok && tenantId === organisation ? threads.length : null
  },
  Effect.catch(() => Effect.succeed(null)),
)

/** Counts the workspace's open work. */
export const overview = (fetch: FetchForProfile, profile: ProfileId, scope: string) => {
  const countOf = (path: string) => Effect.map(managementPage(fetch, profile, scope, path), visibleList)
  return whileSignedIn(fetch, profile, scope, (organisation) =>
    Effect.all([...LISTS.map(({ path }) => countOf(path)), openRequests(fetch, profile, organisation)], {
      concurrency: "unbounded",
    }),
  ).pipe(
    Effect.map((counts): ReadonlyArray<OverviewRow> => {
      const lists = LISTS.map(({ path, title }) => ({ title, url: scopedLink(manageOrigin + path, scope) }))
      const rows = [...lists, { title: "Demandes · organisation", url: supportUrl }]
      return rows.map((row, index) => ({ ...row, count: counts[index] ?? null })).filter(({ url }) => url !== "")
    }),
    Effect.timeout(PATIENCE),
  )
}
