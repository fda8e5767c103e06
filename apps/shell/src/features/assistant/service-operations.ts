import type { AgencyRequest, ProfileId } from "@ferrune/protocol"
import { Effect } from "effect"
import { homeData } from "../workspace/home/home-data.ts"
import { overview } from "../workspace/overview.ts"
import type { FetchForProfile } from "../workspace/service-call.ts"
import type { Operations } from "./assistant.ts"
import { asValue, type Operation, type Outcome, refused } from "./outcome.ts"
import type { PageOperation } from "./shown-page.ts"
import { ticket } from "./ticket.ts"

type Ask = (fetch: FetchForProfile, profile: ProfileId, request: AgencyRequest) => Effect.Effect<Outcome>
type ServiceOps = "Vizer" | "Directory" | "Overview" | "Recipient" | "Ticket"

interface ServiceOptions {
  /** Each is absent while its service has no address. */
  readonly management: FetchForProfile | undefined
  readonly support: FetchForProfile | undefined
  readonly shownProfile: () => { readonly id: ProfileId }
  readonly onPage: (operation: PageOperation) => Operation
}

/** What the maker's services know. Without their addresses every answer is that they can't be had. */
export const serviceOperations = ({
  management,
  support,
  shownProfile,
  onPage,
}: ServiceOptions): Pick<Operations, ServiceOps> => {
  const asking =
    (otherwise: string, ask: Ask): Operation =>
    (request) =>
      Effect.suspend(() =>
        management ? ask(management, shownProfile().id, request) : Effect.succeed(refused(otherwise)),
      )

  const home = (day: boolean) =>
    asking("Connexion indisponible.", (service, profile, { scope }) =>
      asValue(Effect.map(homeData(service, profile, scope, day), JSON.stringify), "Connectez-vous à Manage."),
    )

  const sendTicket = onPage((request, { isCurrent }) =>
    support ? ticket(support, shownProfile().id, request, isCurrent) : Effect.succeed(refused("Support indisponible.")),
  )

  return {
    Vizer: home(true),
    Directory: home(false),
    Overview: asking("Sélectionnez un espace.", (service, profile, { scope }) =>
      scope === ""
        ? Effect.succeed(refused("Sélectionnez un espace."))
        : asValue(Effect.map(overview(service, profile, scope), JSON.stringify), "Connexion ou espace à vérifier."),
    ),
    Recipient: sendTicket,
    Ticket: sendTicket,
  }
}
