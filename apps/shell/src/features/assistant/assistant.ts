import { type AgencyOp, type AgencyReply, AgencyRequest, type ProfileId, type TabId } from "@ferrune/protocol"
import { Effect, Option, Schema } from "effect"
import type { Operation } from "./outcome.ts"

/** What the assistant can do, but for the end of a capture's editing. */
export type Operations = Readonly<Record<Exclude<AgencyOp, "Restore">, Operation>>

interface AssistantOptions {
  readonly shownProfile: () => { readonly id: ProfileId; readonly private: boolean }
  /** The workspace that the shown profile is in, or the empty text. */
  readonly workspace: () => string
  readonly tearingDown: () => boolean
  readonly editingCapture: () => TabId | null
  readonly stopEditing: () => void
  readonly operations: Operations
  readonly reply: (reply: AgencyReply) => void
  readonly runFork: (task: Effect.Effect<unknown>) => unknown
}

const decode = Schema.decodeUnknownOption(AgencyRequest)

/** Carries out what the workspace tools of the interface ask for, and answers while the same is still shown. */
export const makeAssistant = (options: AssistantOptions) => {
  const isCurrent = ({ profile, scope }: AgencyRequest) => {
    const shown = options.shownProfile()
    return !options.tearingDown() && !shown.private && shown.id === profile && options.workspace() === scope
  }

  const carryOut = Effect.fnUntraced(function* (operation: Operation, request: AgencyRequest) {
    const { afterwards, ...outcome } = yield* operation(request)
    if (!isCurrent(request)) return
    options.reply({ id: request.id, ...outcome })
    afterwards?.()
  })

  return {
    /** Takes a request of the main interface document. */
    answer: (payload: unknown): void => {
      const request = Option.getOrUndefined(decode(payload))
      if (request === undefined) return
      const { op } = request
      if (op === "Restore") {
        if (options.editingCapture() === request.tab) options.stopEditing()
      } else if (isCurrent(request)) options.runFork(carryOut(options.operations[op], request))
    },
  }
}
