import type { LiveFolderItem, PullRequestRole } from "@ferrune/protocol"
import { Clock, Effect, Schedule, Schema } from "effect"
import { findGitHubToken } from "./github-token.ts"

const QUERIES: Readonly<Record<PullRequestRole, string>> = {
  Reviewer: "is:pr is:open archived:false review-requested:@me",
  Author: "is:pr is:open archived:false author:@me",
}
const PER_PAGE = 50
const PATIENCE = "15 seconds"
const SIGN_IN_LASTS_MS = 60 * 60 * 1000
const RETRY_PAUSE = "500 millis"

export class GitHubSignedOut extends Schema.TaggedError<GitHubSignedOut>()("GitHubSignedOut", {}) {}
class GitHubUnavailable extends Schema.TaggedError<GitHubUnavailable>()("GitHubUnavailable", {
  message: Schema.String,
  /** Another try may well go better. */
  passing: Schema.Boolean,
}) {}

const SearchAnswer = Schema.Struct({
  items: Schema.Array(
    Schema.Struct({
      html_url: Schema.String,
      title: Schema.String,
      number: Schema.Int,
      repository_url: Schema.String,
      draft: Schema.optionalKey(Schema.Boolean),
    }),
  ),
})
const decodeAnswer = Schema.decodeUnknownEffect(SearchAnswer)

interface GitHubOptions {
  /** The address of the REST API. */
  readonly api?: string
  readonly findToken?: Effect.Effect<string>
}

const textOf = (cause: unknown): string => {
  const { cause: deeper } = cause as { readonly cause?: unknown }
  return deeper instanceof Error ? deeper.message : cause instanceof Error ? cause.message : String(cause)
}

const unexpected = new GitHubUnavailable({ message: "GitHub answered with something unexpected", passing: false })

/** What GitHub says of a refusal, such as that too much was asked. */
const refusalOf = Effect.fnUntraced(function* (response: Response) {
  const body = yield* Effect.promise(() => response.json().catch(() => null) as Promise<{ message?: unknown } | null>)
  const reason = typeof body?.message === "string" ? body.message : response.statusText
  const passing = response.status >= 500 || response.status === 408
  return new GitHubUnavailable({ message: `GitHub answered ${response.status}: ${reason}`, passing })
})

/** When GitHub wants to hear no more of us until some time, in milliseconds. */
const restUntil = ({ status, headers }: Response, now: number): number => {
  if (status !== 403 && status !== 429) return 0
  const after = Number(headers.get("retry-after"))
  if (after > 0) return now + after * 1000
  return headers.get("x-ratelimit-remaining") === "0" ? Number(headers.get("x-ratelimit-reset")) * 1000 : 0
}

/** Reads the user's open pull requests, with the sign-in of GitHub's command-line tool. */
export const makeGitHub = ({ api = "https://api.github.com", findToken = findGitHubToken() }: GitHubOptions = {}) => {
  let signIn: { readonly token: string; readonly until: number } | undefined
  let resting: { readonly until: number; readonly refusal: GitHubUnavailable } | undefined

  const token = Effect.gen(function* () {
    const now = yield* Clock.currentTimeMillis
    if (signIn !== undefined && now < signIn.until) return signIn.token
    const found = yield* findToken
    if (found === "") return yield* new GitHubSignedOut()
    signIn = { token: found, until: now + SIGN_IN_LASTS_MS }
    return found
  })

  const ask = (bearer: string, query: string) =>
    Effect.gen(function* () {
      const parameters = new URLSearchParams({ q: query, sort: "updated", order: "desc", per_page: String(PER_PAGE) })
      const response = yield* Effect.tryPromise({
        try: (signal) =>
          fetch(`${api}/search/issues?${parameters}`, {
            signal,
            headers: {
              accept: "application/vnd.github+json",
              authorization: `Bearer ${bearer}`,
              "x-github-api-version": "2022-11-28",
            },
          }),
        catch: (cause) => new GitHubUnavailable({ message: textOf(cause), passing: true }),
      })
      if (response.status === 401) return yield* new GitHubSignedOut()
      if (response.ok) {
        return yield* Effect.tryPromise({ try: () => response.json() as Promise<unknown>, catch: () => unexpected })
      }
      const refusal = yield* refusalOf(response)
      const until = restUntil(response, yield* Clock.currentTimeMillis)
      if (until > 0) resting = { until, refusal }
      return yield* refusal
    }).pipe(
      Effect.timeoutOrElse({
        duration: PATIENCE,
        orElse: () => Effect.fail(new GitHubUnavailable({ message: "GitHub took too long to answer", passing: true })),
      }),
      Effect.retry({
        times: 2,
        schedule: Schedule.exponential(RETRY_PAUSE),
        while: (failure) => failure._tag === "GitHubUnavailable" && failure.passing,
      }),
    )

  const search = Effect.fnUntraced(function* (bearer: string, role: PullRequestRole) {
    const { items } = yield* decodeAnswer(yield* ask(bearer, QUERIES[role])).pipe(
      Effect.catchTag("SchemaError", () => Effect.fail(unexpected)),
    )
    return items.map(
      ({ html_url: url, title, number, repository_url, draft = false }): LiveFolderItem => ({
        url,
        title,
        number,
        repository: repository_url.replace(`${api}/repos/`, ""),
        role,
        draft,
      }),
    )
  })

  const forget = () => {
    signIn = undefined
  }

  return {
    /** Those that wait for the user's review, then the user's own. */
    pullRequests: Effect.gen(function* () {
      if (resting !== undefined && (yield* Clock.currentTimeMillis) < resting.until) return yield* resting.refusal
      const bearer = yield* token
      const [reviews, authored] = yield* Effect.all([search(bearer, "Reviewer"), search(bearer, "Author")], {
        concurrency: "unbounded",
      })
      const listed = new Set(reviews.map(({ url }) => url))
      return [...reviews, ...authored.filter(({ url }) => !listed.has(url))]
    }).pipe(Effect.tapErrorTag("GitHubSignedOut", () => Effect.sync(forget))),

    /** Whether the user is signed in now. */
    lookAgain: Effect.suspend(() => {
      forget()
      return Effect.match(token, { onSuccess: () => true, onFailure: () => false })
    }),
  }
}

export type GitHub = ReturnType<typeof makeGitHub>
