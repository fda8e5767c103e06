import type { AgencyReply, WorkspaceReply, WorkspaceRow } from "@ferrune/protocol"
import type { ServiceRequest } from "../service-client.ts"
import type { ChosenPanel } from "./model.ts"

export type Message =
  /** `drawing` tells that the studio is open: a new address of its page mustn't take it from the user. */
  | { readonly _tag: "ChangedPlace"; readonly drawing?: boolean }
  | ({ readonly _tag: "ChosePanel" } & ChosenPanel)
  /** From beyond the sidebar, which comes with it. */
  | ({ readonly _tag: "CalledPanel" } & ChosenPanel)
  | { readonly _tag: "ClosedPanel" }
  | { readonly _tag: "TypedQuery"; readonly query: string }
  | { readonly _tag: "SubmittedQuery" }
  | { readonly _tag: "Asked"; readonly request: ServiceRequest }
  | {
      readonly _tag: "GotReply"
      readonly number: number
      readonly request: ServiceRequest
      readonly reply: WorkspaceReply | null
    }
  | { readonly _tag: "DuePoll" }
  | { readonly _tag: "GotPoll"; readonly number: number; readonly reply: WorkspaceReply | null }
  | { readonly _tag: "DueUpdateCheck" }
  | { readonly _tag: "GotUpdateCheck"; readonly reply: AgencyReply }
  | { readonly _tag: "GotPreferences"; readonly value: string | undefined }
  | { readonly _tag: "GotDirectory"; readonly value: string | undefined }
  | { readonly _tag: "ChoseRow"; readonly row: WorkspaceRow }
  | { readonly _tag: "ChoseIsolation"; readonly key: string; readonly title: string }
  | { readonly _tag: "StartedWatch" }
  | { readonly _tag: "EndedWatch" }

/** What the panel learns of workspaces, which outlives it. */
export type Report =
  { readonly _tag: "LearntSpace"; readonly scope: string; readonly row: WorkspaceRow } | { readonly _tag: "SignedOut" }
