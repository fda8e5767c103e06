/*
 * Sends requests to the service through the shell bridge and, where an answer is wanted, turns the
 * replies that come over the bridge into one promise. `askService` and `pollNotices` both wait
 * through `ask`, which pairs a reply with its request by a fresh id; they differ in how long they
 * wait. `tellService` posts its request and listens for nothing.
 */
import { command } from "@ferrune/interface/runtime"
import type { WorkspaceReply, WorkspaceRequest } from "@ferrune/protocol"
import { ShellBridge } from "../bridge/index.ts"
import type { Place } from "./place.ts"

export type ServiceRequest = Pick<WorkspaceRequest, "op" | "text" | "image">

type Asked = { readonly profile: string; readonly scope: string; readonly request: ServiceRequest }

const PATIENCE_MS = 15_000
const ANSWER_PATIENCE_MS = 95_000

/**
 * Settles with the matching reply, or with null on timeout or abort. Whichever comes first counts,
 * since a promise settles once, and `finally` then drops the timer and the subscription.
 */
const ask = (
  { profile, scope, request }: Asked,
  patience: number | null,
  signal: AbortSignal,
): Promise<WorkspaceReply | null> => {
  const id = crypto.randomUUID()
  const { promise, resolve } = Promise.withResolvers<WorkspaceReply | null>()
  // Followed before the request goes out, so that a quick reply isn't missed.
  const stop = ShellBridge.followWorkspace((reply) => {
    if (reply.id === id && reply.profile === profile && reply.scope === scope) resolve(reply)
  })
  const timer = patience === null ? undefined : setTimeout(resolve, patience, null)
  signal.addEventListener("abort", () => resolve(null))
  ShellBridge.askWorkspace({ id, profile, scope, ...request })
  return promise.finally(() => {
    clearTimeout(timer)
    stop()
  })
}

const AskService = command("workspace/AskService", {
  mode: "replace",
  run: (asked: Asked, signal) => ask(asked, asked.request.op === "Ask" ? ANSWER_PATIENCE_MS : PATIENCE_MS, signal),
})
/** Asks the management service; the answer is null when none came in time. */
export const askService = <Message>(
  { profile, scope }: Place,
  request: ServiceRequest,
  message: (reply: WorkspaceReply | null) => Message | undefined,
) => AskService({ profile, scope, request }, message)

const PollService = command("workspace/PollService", {
  mode: "replace",
  // With no timer, only the reply or the abort ends the wait, and the subscription lasts until
  // then.
  run: (asked: Asked, signal) => ask(asked, null, signal),
})
/** Asks for the notices behind the user's back. A service that leaves this unanswered isn't asked again. */
export const pollNotices = <Message>(
  { profile, scope }: Place,
  message: (reply: WorkspaceReply | null) => Message | undefined,
) => PollService({ profile, scope, request: { op: "Feed", text: "" } }, message)

const TellService = command("workspace/TellService", {
  run: ({ profile, scope, request }: Asked) =>
    ShellBridge.askWorkspace({ id: crypto.randomUUID(), profile, scope, ...request }),
})
/** Asks for what the browser does without an answer. */
export const tellService = ({ profile, scope }: Place, request: ServiceRequest) =>
  TellService({ profile, scope, request })
