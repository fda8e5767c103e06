import { command, type Emit, subscription } from "@ferrune/interface/runtime"
import type { AgencyOp, AgencyReply, AgencyRequest } from "@ferrune/protocol"
import { ShellBridge } from "../bridge/index.ts"
import type { Place } from "./place.ts"

type AssistantRequest = Omit<AgencyRequest, "id" | "profile" | "scope" | "tab">

const USUAL_PATIENCE_MS = 20_000
/** The others wait for an answer of the user or for an installation. */
const PATIENCE_MS: Readonly<Partial<Record<AgencyOp, number>>> = {
  Update: 280_000,
  Share: 180_000,
  Backup: 180_000,
  Recover: 180_000,
}

type Asked = { readonly place: Pick<Place, "profile" | "scope" | "tab">; readonly request: AssistantRequest }

/** Always settles: with the reply, or with a refusal once the wait is over. */
export const askAssistant = (
  { place: { profile, scope, tab }, request }: Asked,
  signal: AbortSignal = new AbortController().signal,
  bridge: Pick<typeof ShellBridge, "askAssistant" | "followAssistant"> = ShellBridge,
): Promise<AgencyReply> => {
  const id = crypto.randomUUID()
  const { promise, resolve } = Promise.withResolvers<AgencyReply>()
  const refuse = (message: string) => resolve({ id, ok: false, message })
  const stop = bridge.followAssistant((reply) => reply.id === id && resolve(reply))
  const patience = PATIENCE_MS[request.op] ?? USUAL_PATIENCE_MS
  const timer = setTimeout(refuse, patience, "Réponse non reçue. Vérifiez le résultat avant de réessayer.")
  signal.addEventListener("abort", () => refuse("Opération remplacée."))
  bridge.askAssistant({ id, profile, scope, tab, ...request })
  // The main process doesn't answer the end of an editing.
  if (request.op === "Restore") refuse("")
  return promise.finally(() => {
    clearTimeout(timer)
    stop()
  })
}

/** Defines a line to the assistant: a new request on it replaces the one that waits. */
export const assistantLine = (name: string) => {
  const ask = command(name, { mode: "replace", run: (asked: Asked, signal) => askAssistant(asked, signal) })
  return <Message = never>(
    { profile, scope, tab }: Place,
    request: AssistantRequest,
    message?: (reply: AgencyReply) => Message | undefined,
  ) => ask({ place: { profile, scope, tab }, request }, message)
}

const Notices = subscription("workspace/AssistantNotices", (_: {}, emit: Emit<AgencyReply>) =>
  ShellBridge.followAssistant(emit),
)
/** What the assistant tells, asked or unasked. */
export const assistantNotices = <Message>(message: (reply: AgencyReply) => Message | undefined) => Notices({}, message)

/** The value of a reply as JSON, or undefined where it carries none. */
export const jsonOf = ({ value }: Pick<AgencyReply, "value">): unknown => {
  try {
    return value === undefined ? undefined : JSON.parse(value)
  } catch {
    return undefined
  }
}
