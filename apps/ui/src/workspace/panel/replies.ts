/*
 * Decides what an answer of the service does to the model. `showReply` turns the answer that the
 * user waits for into results or thread entries, and `followSignIn` takes a finished step and adds
 * what follows from the reply's status. The latter keeps the commands it is given and adds its own
 * behind them, so it has to run after the step it extends. Both return new models and leave the
 * effects to the commands.
 */
import { type Next, revealElement } from "@ferrune/interface/runtime"
import type { WorkspaceReply, WorkspaceStatus } from "@ferrune/protocol"
import { forgetAnswered } from "../assistant/question-draft.ts"
import { assistantLine } from "../assistant-client.ts"
import { tellSignedOut } from "../events.ts"
import type { Place } from "../place.ts"
import type { ServiceRequest } from "../service-client.ts"
import type { Message, Report } from "./message.ts"
import type { Model, PanelArgs, PanelName, Results, ThreadEntry } from "./model.ts"

export type Step = Next<Model, Message, Report>

/**
 * Leaving out "ok" makes the compiler ask for a text for each status that refuses.
 */
const STATUS_TEXTS: Readonly<Record<Exclude<WorkspaceStatus, "ok">, string>> = {
  login: "Connectez-vous à Manage.",
  changed: "L’espace a changé. Sélectionnez-le à nouveau.",
  denied: "Accès refusé pour cet espace.",
  offline: "Connexion impossible.",
  unavailable: "Service indisponible.",
}

/**
 * Counts entries, not questions: six questions with their answers.
 */
const LONGEST_THREAD = 12
const LONGEST_QUESTION = 320
export const THREAD_END = "Workspace.thread-end"

const text = (text: string): Results => ({ _tag: "Text", text })

/**
 * A question adds itself and its answer to the thread; any other request, such as the history,
 * replaces the thread by its answer.
 */
const inThread = (model: Model, { op, text: question }: ServiceRequest, answer: string, place: Place): Step => {
  const news: ReadonlyArray<ThreadEntry> =
    op === "Ask"
      ? [
          ...model.thread,
          { mine: true, text: `Vous · ${question.slice(0, LONGEST_QUESTION)}` },
          { mine: false, text: answer },
        ]
      : [{ mine: false, text: answer }]
  // Cutting from the front drops the oldest entries. The draft is forgotten by the whole question,
  // not by the 320 characters shown, or a longer one wouldn't match.
  return [
    { ...model, thread: news.slice(-LONGEST_THREAD), results: text("Réponse reçue.") },
    [revealElement(THREAD_END), ...(op === "Ask" ? [forgetAnswered(place, question)] : [])],
  ]
}

/** Shows the answer to what the user waits for. */
export const showReply = (model: Model, request: ServiceRequest, reply: WorkspaceReply, { place }: PanelArgs): Step => {
  const { status, answer, rows } = reply
  // Comes first, so an answer or rows that arrive with a refusal are never shown.
  if (status !== "ok") return [{ ...model, results: { _tag: "Refused", text: STATUS_TEXTS[status] } }]
  if (request.op === "Check") {
    const confirmed = place.scope === "" ? "" : " · espace confirmé"
    return [{ ...model, results: text(`Session Manage active${confirmed}. Aucune donnée de compte affichée.`) }]
  }
  // Text goes before rows: a reply with both shows its text alone. It joins the thread just while
  // the Ask panel is open, and is a plain result elsewhere.
  if (answer !== "" && model.panel?.name === "Ask") return inThread(model, request, answer, place)
  if (answer !== "") return [{ ...model, results: text(answer) }]
  if (rows.length > 0) return [{ ...model, results: { _tag: "Rows", rows } }]
  return [{ ...model, results: text(request.op === "Feed" ? "Tout est lu." : "Aucun résultat.") }]
}

/**
 * Panels whose content depends on the account; the others may stay open after a sign-out.
 */
const OF_THE_SIGNED_IN: ReadonlySet<PanelName> = new Set(["Sites", "Search", "Ask", "Client"])

const ask = assistantLine("workspace/Directory")
export const askForDirectory = (place: Place) =>
  ask(place, { op: "Directory" }, ({ value }) => ({ _tag: "GotDirectory", value }) as const)

/**
 * A lost connection or an unavailable service doesn't count, so a short outage keeps the person,
 * the spaces and the thread.
 */
const isSignedOut = ({ status }: WorkspaceReply) => status === "login" || status === "denied" || status === "changed"

/** Forgets who was signed in as soon as any answer says that the user is signed out, and asks anew after a sign-in. */
export const followSignIn = (
  [model, commands = []]: Step,
  reply: WorkspaceReply,
  { place }: PanelArgs,
  unasked: boolean,
): Step => {
  // Clearing the flag in the same step makes the directory be asked for once per sign-in, not
  // after each good answer.
  if (model.signedOut && reply.status === "ok")
    return [{ ...model, signedOut: false }, [...commands, askForDirectory(place)]]
  if (!isSignedOut(reply)) return [model, commands]
  // An answer that the user asked for leaves the panel open, so that the refusal can be read
  // there; one from the background closes it.
  const closes = unasked && model.panel !== null && OF_THE_SIGNED_IN.has(model.panel.name)
  const forgotten = { ...model, thread: [], person: null, spaces: [], signedOut: true }
  return [closes ? { ...forgotten, panel: null } : forgotten, [...commands, tellSignedOut], { _tag: "SignedOut" }]
}
