import { randomUUID } from "node:crypto"
import type { WebAnswer } from "@ferrune/engine"
import type { ProfileId, WorkspaceReply, WorkspaceRequest, WorkspaceStatus } from "@ferrune/protocol"
import { Effect, type Schema } from "effect"
import {
  callService,
  type FetchForProfile,
  hasType,
  managementApi,
  readJson,
  type StrangeAnswer,
} from "./service-call.ts"
import {
  Answer,
  answerOf,
  conversationOf,
  type Found,
  Messages,
  Notifications,
  notificationsOf,
  Records,
  recordsOf,
  Sites,
  unreadOf,
  workspacesOf,
} from "./workspace-answers.ts"

const MOST_BYTES = 2_097_152
const LONGEST_QUERY = 80
const PATIENCE_MS = 10_000
/** The assistant thinks. */
const ANSWER_PATIENCE_MS = 90_000

interface Question {
  readonly path: string
  readonly body?: object
  readonly patience: number
  readonly read: (response: WebAnswer) => Effect.Effect<Found, StrangeAnswer>
}

const reading =
  <S extends Schema.Top & { readonly DecodingServices: never }>(shape: S, find: (answer: S["Type"]) => Found) =>
  (response: WebAnswer) =>
    Effect.map(readJson(response, shape), find)

const turnOf = (message: string, image: string | undefined) => ({
  ...(image !== undefined && {
    engine: "tenant",
    images: [{ name: image.startsWith("data:image/jpeg") ? "Capture.jpg" : "Capture.png", dataUrl: image }],
  }),
  operation: "turn",
  request_id: randomUUID(),
  message,
  profile: "conversation",
  context: { kind: "page", path: "/manage/ai-chat" },
})

/** What to ask the management service, or what is known without it. */
const questionOf = ({ op, text, scope, image }: WorkspaceRequest): Question | Found => {
  const query = encodeURIComponent(text.slice(0, LONGEST_QUERY).toWellFormed())
  const patience = PATIENCE_MS
  switch (op) {
    case "Feed":
      return { path: "notifications", patience, read: reading(Notifications, (it) => notificationsOf(it, scope)) }
    case "Check":
      return { path: "notifications", patience, read: reading(Notifications, (it) => unreadOf(it, scope)) }
    case "Search":
      if (text.length < 2) return {}
      return { path: `search?q=${query}`, patience, read: reading(Records, (it) => recordsOf(it, scope)) }
    case "Sites":
      if (text.length < 2) return {}
      return { path: `space-search?q=${query}&scope=all`, patience, read: reading(Sites, workspacesOf) }
    case "Ask":
      if (text === "") return { status: "unavailable" }
      return {
        path: "velde-chat",
        body: turnOf(text, image),
        patience: ANSWER_PATIENCE_MS,
        read: reading(Answer, answerOf),
      }
    case "History":
      return { path: "velde-chat", body: { operation: "history" }, patience, read: reading(Messages, conversationOf) }
    case "Profiles":
    case "Isolate":
      return { status: "denied" }
  }
}

const REFUSALS: Readonly<Partial<Record<number, WorkspaceStatus>>> = { 401: "login", 403: "denied", 409: "changed" }

const ask = ({ path, body, patience, read }: Question, fetch: FetchForProfile, profile: ProfileId, scope: string) =>
  callService(fetch, profile, {
    url: managementApi(path),
    scope,
    maxBytes: MOST_BYTES,
    answersWithin: patience,
    ...(body && { body }),
  }).pipe(
    Effect.timeout(patience),
    Effect.flatMap((response): Effect.Effect<Found, StrangeAnswer> => {
      const refusal = REFUSALS[response.status]
      if (refusal !== undefined) return Effect.succeed({ status: refusal })
      return response.ok && hasType(response, "application/json")
        ? read(response)
        : Effect.succeed({ status: "unavailable" })
    }),
    Effect.catchTags({
      NoAnswer: () => Effect.succeed<Found>({ status: "offline" }),
      TimeoutError: () => Effect.succeed<Found>({ status: "offline" }),
      AnswerTooLong: () => Effect.succeed<Found>({ status: "unavailable" }),
      StrangeAnswer: () => Effect.succeed<Found>({ status: "unavailable" }),
    }),
  )

/** Asks the management service for one of the panel's lists or answers. Every failure is a status of the reply. */
export const workspaceRequest = (
  fetch: FetchForProfile,
  profile: ProfileId,
  request: WorkspaceRequest,
): Effect.Effect<WorkspaceReply> => {
  const { id, scope } = request
  const question: Question | Found =
    request.profile === profile ? questionOf({ ...request, text: request.text.trim() }) : { status: "denied" }
  const found = "path" in question ? ask(question, fetch, profile, scope) : Effect.succeed(question)
  return Effect.map(found, (it) => ({ id, profile, scope, status: "ok", unread: 0, answer: "", rows: [], ...it }))
}
