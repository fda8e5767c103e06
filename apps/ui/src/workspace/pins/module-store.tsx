/*
 * Lists the offline modules and lets the user open each in a window, install it or keep it as a
 * favourite. On start it asks for the catalogue; the reply becomes a version per module, which the
 * view matches with the fixed list of pilots. Opening and installing go through the assistant
 * line, whose answer becomes the note at the top. Favourites take another path: they are saved as
 * preferences and read back from memory, so the model holds none.
 */
import { Button } from "@ferrune/interface/kit"
import { component, type Next, named, revealElement, type Send } from "@ferrune/interface/runtime"
import { type AgencyReply, type QuarnPilot, type QuarnPilotId, quarnPilots } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { assistantLine } from "../assistant-client.ts"
import { storedPreferences } from "../look/preferences.ts"
import { changePreferences } from "../look/save-preferences.ts"
import { type Memory, toggled } from "../memory.ts"
import { Block, note } from "../pieces.tsx"
import type { Place } from "../place.ts"

type Args = { readonly place: Place; readonly memory: Memory }

type Model = {
  readonly note: string
  /** The confirmed version of each module, empty where there is none; null until the catalogue has come. */
  readonly versions: Readonly<Partial<Record<string, string>>> | null
}

type Message =
  | { readonly _tag: "GotCatalogue"; readonly reply: AgencyReply }
  | { readonly _tag: "ClickedOpen"; readonly id: QuarnPilotId }
  | { readonly _tag: "ClickedInstall"; readonly id: QuarnPilotId }
  | { readonly _tag: "ClickedFavourite"; readonly id: QuarnPilotId }
  | { readonly _tag: "GotAnswer"; readonly text: string }

const Catalogue = Schema.fromJsonString(Schema.Array(Schema.Struct({ id: Schema.String, version: Schema.String })))
/**
 * Invalid JSON and a wrong shape both come out as None rather than as an exception, so one check
 * covers them.
 */
const decode = Schema.decodeUnknownOption(Catalogue)

const ask = assistantLine("workspace/ModuleStore")
const NOTE = "ModuleStore.note"

const gotCatalogue = ({ value, message }: AgencyReply): Model => {
  const modules = Option.getOrUndefined(decode(value))
  // Without a readable catalogue the reply's own message is shown, and null versions hide the
  // modules altogether. An empty list is different: it gives an empty record, and each pilot then
  // shows as unavailable.
  if (modules === undefined) return { note: message, versions: null }
  // The list [{ id: "tools", version: "1.2" }] becomes { tools: "1.2" }; for a repeated id the
  // last entry wins.
  return {
    note: "Quarn Native · hors ligne",
    versions: Object.fromEntries(modules.map(({ id, version }) => [id, version])),
  }
}

const update = (model: Model, message: Message, { place, memory }: Args): Next<Model, Message> => {
  switch (message._tag) {
    case "GotCatalogue":
      return [gotCatalogue(message.reply)]
    case "ClickedOpen": {
      // Success gets a sentence of its own and failure the reply's message, whereas an install
      // shows the reply's message in both cases.
      const answer = ({ ok, message }: AgencyReply) =>
        ({ _tag: "GotAnswer", text: ok ? "Fenêtre ouverte." : message }) as const
      return [model, [ask(place, { op: "Standalone", text: message.id }, answer)]]
    }
    case "ClickedInstall": {
      const answer = ({ message }: AgencyReply) => ({ _tag: "GotAnswer", text: message }) as const
      // The id is sent bare for opening but with a prefix here: "tools" goes out as "quarn-tools".
      return [model, [ask(place, { op: "Install", text: `quarn-${message.id}` }, answer)]]
    }
    case "ClickedFavourite": {
      // Starts from the stored library, as the model has no copy of it. The cast below holds as
      // long as that library contains only pilot ids, since the clicked id is one already.
      const library = toggled(storedPreferences(memory, place.profile).library, message.id)
      return [model, changePreferences(place, memory, { library: library as ReadonlyArray<QuarnPilotId> })]
    }
    case "GotAnswer":
      // The note stands above the modules, so the clicked button may be far below it.
      return [{ ...model, note: message.text }, [revealElement(NOTE)]]
    default:
      return message satisfies never
  }
}

const ABOUT =
  "Fenêtre isolée sans accès réseau, caméra, micro ou fichiers. Mise à jour avec Ferrune Browser. Les favoris suivent la synchronisation chiffrée."

type ModuleProps = {
  readonly pilot: QuarnPilot
  readonly version: string
  readonly favourite: boolean
  readonly send: Send<Message>
}

/**
 * An empty version leaves just the line saying so: the buttons go too, and nothing can be opened
 * or installed.
 */
const Module = ({ pilot: { id, title }, version, favourite, send }: ModuleProps) => (
  <Block title={id === "tools" ? title : `${title} · démo`}>
    {note(version === "" ? "Module indisponible" : `Intégrité vérifiée · ${version}`)}
    {version === "" ? null : (
      <>
        {note(ABOUT)}
        <div class="choices">
          <Button onClick={() => send({ _tag: "ClickedOpen", id })}>Ouvrir en fenêtre</Button>
          <Button onClick={() => send({ _tag: "ClickedInstall", id })}>Installer sous Linux</Button>
          <Button onClick={() => send({ _tag: "ClickedFavourite", id })}>
            {favourite ? "Retirer des favoris" : "Ajouter aux favoris"}
          </Button>
        </div>
      </>
    )}
  </Block>
)

/** The offline pages that ship with the browser, as windows and launchers of their own. */
export const ModuleStore = component<Args, Model, Message>({
  name: "ModuleStore",
  // Null keeps the modules hidden while the answer is pending, so none looks unavailable too
  // early.
  init: ({ place }) => [
    { note: "Vérification des modules…", versions: null },
    [ask(place, { op: "Store" }, (reply) => ({ _tag: "GotCatalogue", reply }))],
  ],
  update,
  // The pilots decide what is drawn and in which order. The catalogue adds only versions, and a
  // pilot it lacks gets the empty one.
  view: ({ note: text, versions }, send, { place, memory }) => {
    const { library } = storedPreferences(memory, place.profile)
    return (
      <>
        <div {...named(NOTE)} role="status">
          {note(text)}
        </div>
        {versions === null
          ? null
          : quarnPilots.map((pilot) => (
              <Module
                key={pilot.id}
                pilot={pilot}
                version={versions[pilot.id] ?? ""}
                favourite={library.includes(pilot.id)}
                send={send}
              />
            ))}
      </>
    )
  },
})
