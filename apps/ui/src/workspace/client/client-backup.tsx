/*
 * Lets the user pause, forget, save and restore the pages remembered for a client. The model holds
 * just what the status area shows: a sentence, or a question that waits for confirmation. Pausing,
 * forgetting and restoring write to the memory under the key of the workspace, while saving and
 * reading go through the assistant and come back as messages. Forgetting and restoring take two
 * steps, and the second button exists only while its question is shown.
 */
import { Button } from "@ferrune/interface/kit"
import { component, type Next, type Send } from "@ferrune/interface/runtime"
import type { AgencyReply, WorkspaceRow } from "@ferrune/protocol"
import { assistantLine } from "../assistant-client.ts"
import { sitesKey } from "../domains/site-domains.ts"
import { type Memory, type MemoryChanges, remember } from "../memory.ts"
import { Block, note } from "../pieces.tsx"
import type { Place } from "../place.ts"
import { type Backup, backupText, clientPages, readBackup } from "./client-pages.ts"

type Args = { readonly place: Place; readonly memory: Memory; readonly known: WorkspaceRow | undefined }

/**
 * Being in one state at a time means that a new action drops a pending confirmation, and the
 * backup lives only as long as its question.
 */
type Model =
  | { readonly _tag: "Told"; readonly text: string }
  | { readonly _tag: "Forgetting" }
  | { readonly _tag: "Restoring"; readonly backup: Backup }

type Message =
  | { readonly _tag: "ClickedPause" }
  | { readonly _tag: "ClickedForget" }
  | { readonly _tag: "ConfirmedForget" }
  | { readonly _tag: "ClickedSave" }
  | { readonly _tag: "GotSaved"; readonly reply: AgencyReply }
  | { readonly _tag: "ClickedRead" }
  | { readonly _tag: "GotCopy"; readonly reply: AgencyReply }
  | { readonly _tag: "ConfirmedRestore" }

/**
 * Saving and reading share this line, so starting one replaces the other if it still waits.
 */
const ask = assistantLine("workspace/ClientBackup")

const told = (text: string): Model => ({ _tag: "Told", text })

/**
 * Puts the key of the workspace before each suffix, so `pause` becomes `<key>.pause`, the form in
 * which the view and `clientPages` look entries up.
 */
const changes = (key: string, values: MemoryChanges) =>
  remember(Object.fromEntries(Object.entries(values).map(([suffix, value]) => [`${key}.${suffix}`, value])))

/**
 * A reply without a value shows its message, or "Annulé." when that is empty too. A value is only
 * offered for restoring after `readBackup` has accepted it for this scope.
 */
const gotCopy = ({ value, message }: AgencyReply, scope: string): Model => {
  if (!value) return told(message || "Annulé.")
  const backup = readBackup(value, scope)
  return backup === undefined ? told("Fichier incompatible ou autre espace.") : { _tag: "Restoring", backup }
}

/**
 * The paths go into both `session` and `previous`, replacing these lists instead of merging with
 * them; `open` isn't touched.
 */
const restored = ({ production, staging, paths }: Backup): MemoryChanges => {
  const session = JSON.stringify(paths)
  return { production, staging, session, previous: session }
}

const update = (model: Model, message: Message, { place, memory, known }: Args): Next<Model, Message> => {
  const key = sitesKey(place)
  switch (message._tag) {
    case "ClickedPause":
      // The presence of the entry is what counts, not its text: "1" sets the pause and `null`
      // lifts it.
      return [told(""), [changes(key, { pause: memory[`${key}.pause`] === undefined ? "1" : null })]]
    case "ClickedForget":
      return [{ _tag: "Forgetting" }]
    case "ConfirmedForget":
      // The pause is set along with the removal, or the pages still open would be remembered again
      // at the next update. The domains are kept.
      return [told(""), [changes(key, { open: null, previous: null, session: null, layout: null, pause: "1" })]]
    case "ClickedSave": {
      // `remembered` leaves out addresses that no longer belong to the client, so the file holds
      // only paths that fit the domains saved beside them.
      const { production, staging, remembered } = clientPages(memory, place, known)
      const text = backupText(place.scope, { production, staging, paths: remembered("session") })
      return [model, [ask(place, { op: "Backup", text }, (reply) => ({ _tag: "GotSaved", reply }))]]
    }
    case "GotSaved":
      return [told(message.reply.value || message.reply.message)]
    case "ClickedRead":
      // Clears the status first, so an older question can't be confirmed while the new copy is
      // being read.
      return [told(""), [ask(place, { op: "Recover" }, (reply) => ({ _tag: "GotCopy", reply }))]]
    case "GotCopy":
      return [gotCopy(message.reply, place.scope)]
    case "ConfirmedRestore":
      // A confirmation that arrives after the state has changed does nothing, as there is no
      // backup left to write.
      return model._tag === "Restoring" ? [told(""), [changes(key, restored(model.backup))]] : [model]
    default:
      return message satisfies never
  }
}

const Status = ({ model, send }: { readonly model: Model; readonly send: Send<Message> }) => {
  switch (model._tag) {
    case "Told":
      return note(model.text)
    case "Forgetting":
      return <Button onClick={() => send({ _tag: "ConfirmedForget" })}>Confirmer et suspendre</Button>
    case "Restoring": {
      const { production, staging, paths } = model.backup
      // Shows everything that will be written, one entry to a line; an unset domain is "" and is
      // filtered out below.
      const lines = ["Remplacer les domaines et les pages mémorisées ?", production, staging, ...paths]
      return (
        <>
          {note(lines.filter((line) => line !== "").join("\n"))}
          <Button onClick={() => send({ _tag: "ConfirmedRestore" })}>Confirmer la restauration</Button>
        </>
      )
    }
    default:
      return model satisfies never
  }
}

const ABOUT =
  "20 dernières adresses sur cet appareil. Le fichier contient les domaines et les chemins en clair. Aucun cookie."

/** What this device remembers of the client: paused, forgotten, saved to a file and read back. */
export const ClientBackup = component<Args, Model, Message>({
  name: "ClientBackup",
  init: () => [told("")],
  update,
  view: (model, send, { place, memory }) => (
    <Block title="Sauvegarde de l’espace">
      {note(ABOUT)}
      <Button onClick={() => send({ _tag: "ClickedPause" })}>
        {memory[`${sitesKey(place)}.pause`] === undefined ? "Suspendre la mémorisation" : "Mémoriser les pages"}
      </Button>
      <Button onClick={() => send({ _tag: "ClickedForget" })}>Oublier les pages mémorisées</Button>
      <Button onClick={() => send({ _tag: "ClickedSave" })}>Enregistrer une copie</Button>
      <Button onClick={() => send({ _tag: "ClickedRead" })}>Lire une copie</Button>
      <div role="status">
        <Status model={model} send={send} />
      </div>
    </Block>
  ),
})
