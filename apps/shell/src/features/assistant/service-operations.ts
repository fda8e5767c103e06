/*
 * Asks the workspace services for data in the name of the shown profile and returns it as JSON
 * text. The profile is looked up when an operation runs, not when it is built, so a switch applies
 * to the next request. Support requests also go through `onPage`, which ties them to the tab they
 * were made from.
 */
import type { AgencyRequest, ProfileId } from "@ferrune/protocol"
import { Effect } from "effect"
import { homeData } from "../workspace/home/home-data.ts"
import { overview } from "../workspace/overview.ts"
import type { FetchForProfile } from "../workspace/service-call.ts"
import type { Operations } from "./assistant.ts"
import { asValue, type Operation, refused } from "./outcome.ts"
import type { PageOperation } from "./shown-page.ts"
import { ticket } from "./ticket.ts"

type ServiceOps = "Vizer" | "Directory" | "Overview" | "Recipient" | "Ticket"

interface ServiceOptions {
  readonly fetch: FetchForProfile
  readonly shownProfile: () => { readonly id: ProfileId }
  readonly onPage: (operation: PageOperation) => Operation
}

/** What the maker's services know. */
export const serviceOperations = ({ fetch, shownProfile, onPage }: ServiceOptions): Pick<Operations, ServiceOps> => {
  const home =
    (day: boolean): Operation =>
    ({ scope }) =>
      Effect.suspend(() =>
        asValue(Effect.map(homeData(fetch, shownProfile().id, scope, day), JSON.stringify), "Connectez-vous à Manage."),
      )

  // An empty scope means that no workspace is chosen, and is refused without a call.
  const workspaceOverview = ({ scope }: AgencyRequest) =>
    Effect.suspend(() =>
      scope === ""
        ? Effect.succeed(refused("Sélectionnez un espace."))
        : asValue(
            Effect.map(overview(fetch, shownProfile().id, scope), JSON.stringify),
            "Connexion ou espace à vérifier.",
          ),
    )

  // One function serves two operations: `ticket` reads `request.op` to decide whether it names the
  // destination or sends.
  const sendTicket = onPage((request, { isCurrent }) => ticket(fetch, shownProfile().id, request, isCurrent))

  return {
    Vizer: home(true),
    Directory: home(false),
    Overview: workspaceOverview,
    Recipient: sendTicket,
    Ticket: sendTicket,
  }
}
