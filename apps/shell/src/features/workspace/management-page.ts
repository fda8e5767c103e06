import { manageOrigin, type ProfileId, scopedLink } from "@ferrune/protocol"
import { Effect } from "effect"
import { callService, type FetchForProfile, hasType } from "./service-call.ts"

const MOST_BYTES = 5_000_000

/** The markup of a management page inside the workspace; the empty text when it can't be had. */
export const managementPage = (
  fetch: FetchForProfile,
  profile: ProfileId,
  scope: string,
  path: string,
): Effect.Effect<string> =>
  callService(fetch, profile, {
    url: scopedLink(manageOrigin + path, scope),
    scope,
    accept: "text/html",
    maxBytes: MOST_BYTES,
  }).pipe(
    Effect.flatMap((response) =>
      response.ok && hasType(response, "text/html") ? Effect.promise(() => response.text()) : Effect.succeed(""),
    ),
    Effect.catchTags({ NoAnswer: () => Effect.succeed(""), AnswerTooLong: () => Effect.succeed("") }),
  )
