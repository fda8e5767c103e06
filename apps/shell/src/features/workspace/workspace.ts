import {
  cutName,
  PROFILE_NAME_MAX,
  type ProfileId,
  type WorkspaceReply,
  WorkspaceRequest,
  workspacePattern,
} from "@ferrune/protocol"
import { Effect, Option, Schema } from "effect"
import type { Feature } from "../../core/feature.ts"
import type { FetchForProfile } from "./service-call.ts"
import { switchLink } from "./workspace-answers.ts"
import { workspaceRequest } from "./workspace-request.ts"

interface WorkspaceOptions {
  readonly fetch: FetchForProfile
  readonly shownProfile: () => { readonly id: ProfileId; readonly private: boolean }
  /** The workspace that the shown profile is in, or the empty text. */
  readonly current: () => string
  readonly tearingDown: () => boolean
  readonly openProfileSettings: () => void
  readonly newProfile: (start: { readonly name: string; readonly url: string }) => void
  readonly reply: (reply: WorkspaceReply) => void
  readonly runFork: (task: Effect.Effect<unknown>) => unknown
}

const decode = Schema.decodeUnknownOption(WorkspaceRequest)

/** The panel's questions to the management service. */
export const makeWorkspace = (options: WorkspaceOptions) => {
  const isCurrent = ({ profile, scope }: Pick<WorkspaceRequest, "profile" | "scope">) => {
    const shown = options.shownProfile()
    return !options.tearingDown() && !shown.private && shown.id === profile && options.current() === scope
  }

  /** Opens a workspace, given by its key and a name, in a profile of its own. */
  const isolate = (text: string) => {
    const [key = ""] = text.split(" ", 1)
    const name = cutName(text.slice(key.length), PROFILE_NAME_MAX)
    if (workspacePattern.test(key) && name !== "") options.newProfile({ name, url: switchLink(key) })
  }

  const ask = Effect.fnUntraced(function* (request: WorkspaceRequest) {
    const reply = yield* workspaceRequest(options.fetch, options.shownProfile().id, request)
    if (isCurrent(request)) options.reply(reply)
  })

  return {
    /** Takes a request of the main interface document. One that no longer fits what is shown gets no reply. */
    answer: (payload: unknown): void => {
      const request = Option.getOrUndefined(decode(payload))
      if (request === undefined || !isCurrent(request)) return
      if (request.op === "Profiles") options.openProfileSettings()
      else if (request.op === "Isolate") isolate(request.text)
      else options.runFork(ask(request))
    },
    state: () => ({ workspaceId: options.current() }),
  } satisfies Feature & { readonly answer: (payload: unknown) => void }
}
