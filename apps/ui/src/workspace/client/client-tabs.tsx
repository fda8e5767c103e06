/*
 * Lists the client's open tabs, asks the assistant to group them, and stores or reopens a layout
 * of two to four pages. Ticks live in the model until they are saved; the saved layout lives in
 * memory under the client's key and is read back through pages.remembered. Both update and view
 * derive the pages from the current arguments, so a message acts on the tabs as they are when it
 * arrives. Replies to grouping and to opening a layout come back as GotMessage and end up in the
 * status line.
 */
import { Button } from "@ferrune/interface/kit"
import { component, type Next, type Send } from "@ferrune/interface/runtime"
import type { WorkspaceRow } from "@ferrune/protocol"
import { assistantLine } from "../assistant-client.ts"
import { withoutScheme } from "../domains/site-domains.ts"
import { type Memory, remember, toggled } from "../memory.ts"
import { Block, note, Toggle } from "../pieces.tsx"
import type { Place } from "../place.ts"
import { type ClientPages, clientPages } from "./client-pages.ts"

type Args = { readonly place: Place; readonly memory: Memory; readonly known: WorkspaceRow | undefined }

/**
 * ticked holds paths rather than tab ids, because a layout is stored as addresses and must outlive
 * the tabs.
 */
type Model = { readonly ticked: ReadonlyArray<string>; readonly note: string }

type Message =
  | { readonly _tag: "ChoseTab"; readonly id: string }
  | { readonly _tag: "ClickedGroup" }
  | { readonly _tag: "Ticked"; readonly path: string }
  | { readonly _tag: "ClickedSave" }
  | { readonly _tag: "ClickedOpen" }
  | { readonly _tag: "GotMessage"; readonly text: string }

const ask = assistantLine("workspace/ClientTabs")

const LEAST_PAGES = 2
const MOST_PAGES = 4
/**
 * Both ends count: 1 path is refused, 2 to 4 pass, 5 is refused. Saving uses this test, and so
 * does the display of a stored layout, so a memory without one shows no button to open it.
 */
const isLayout = (paths: ReadonlyArray<string>) => paths.length >= LEAST_PAGES && paths.length <= MOST_PAGES

const update = (model: Model, message: Message, { place, memory, known }: Args): Next<Model, Message> => {
  const pages = clientPages(memory, place, known)
  // Turns the assistant's reply into a message for update. Focusing a tab doesn't pass it, so that
  // request leaves the note as it was.
  const told = ({ message }: { readonly message: string }) => ({ _tag: "GotMessage", text: message }) as const
  switch (message._tag) {
    case "ChoseTab":
      return [model, [ask(place, { op: "Focus", text: message.id })]]
    case "ClickedGroup": {
      // The || matters: an empty title must fall through to the production address, and an empty
      // address to "Client", which ?? would not do.
      const subject = known?.title || withoutScheme(pages.production) || "Client"
      // The request carries a single text, so the ids of the open tabs are joined with a bar. They
      // are all sent, without a choice made here.
      const text = pages.open.map(({ id }) => id).join("|")
      return [model, [ask(place, { op: "GroupClient", text, subject }, told)]]
    }
    case "Ticked":
      return [{ ...model, ticked: toggled(model.ticked, message.path) }]
    case "ClickedSave":
      // Checked before anything is written, so a refused save leaves both the ticks and the stored
      // layout untouched.
      if (!isLayout(model.ticked)) return [{ ...model, note: "Sélectionnez deux à quatre adresses." }]
      return [
        { ...model, note: "Disposition enregistrée sur cet appareil." },
        [remember({ [`${pages.key}.layout`]: JSON.stringify(model.ticked) })],
      ]
    case "ClickedOpen":
      // Sends the layout held in memory, not the ticks: changes that haven't been saved yet have
      // no effect on what opens.
      return [model, [ask(place, { op: "Layout", text: JSON.stringify(pages.remembered("layout")) }, told)]]
    case "GotMessage":
      return [{ ...model, note: message.text }]
    default:
      // Stops compiling when a new message is added to the union without a case above.
      return message satisfies never
  }
}

type ViewProps = { readonly pages: ClientPages; readonly model: Model; readonly send: Send<Message> }

/**
 * active is a tab id, so when two tabs show the same path only the one in use is marked as
 * current.
 */
const OpenPages = ({ pages: { open }, active, send }: Omit<ViewProps, "model"> & { readonly active: string }) =>
  open.length === 0
    ? note("Les pages des domaines associés apparaîtront ici.")
    : open.map(({ id, title, path }) => (
        <button
          key={id}
          type="button"
          class="entry ink"
          title={path}
          aria-current={id === active ? "page" : undefined}
          onClick={() => send({ _tag: "ChoseTab", id })}
        >
          <span class="label">{title || path}</span>
        </button>
      ))

const LayoutChoice = ({ pages: { open }, model, send }: ViewProps) => {
  // Ticks and keys go by path, so two tabs on one page must become one toggle. Three tabs of which
  // two share a page give 2 paths, just enough for a layout.
  const paths = [...new Set(open.map(({ path }) => path))]
  if (paths.length < LEAST_PAGES) return note("Ouvrez deux pages de cet espace pour enregistrer une disposition.")
  return (
    <>
      {note("Sélectionnez deux à quatre pages pour la vue partagée.")}
      {paths.map((path) => (
        <Toggle
          key={path}
          title={withoutScheme(path)}
          on={model.ticked.includes(path)}
          click={() => send({ _tag: "Ticked", path })}
        />
      ))}
      <Button onClick={() => send({ _tag: "ClickedSave" })}>Enregistrer la disposition</Button>
    </>
  )
}

const SavedLayout = ({ pages, send }: Omit<ViewProps, "model">) => {
  const layout = pages.remembered("layout")
  return isLayout(layout) ? (
    <>
      {note(layout.map(withoutScheme).join("\n"))}
      <Button onClick={() => send({ _tag: "ClickedOpen" })}>Ouvrir en vue partagée</Button>
    </>
  ) : null
}

/** The client's open pages, and how they stand together. */
export const ClientTabs = component<Args, Model, Message>({
  name: "ClientTabs",
  // Ticks start empty even when a layout is already stored; that one is shown separately by
  // SavedLayout.
  init: () => [{ ticked: [], note: "" }],
  update,
  view: (model, send, { place, memory, known }) => {
    const pages = clientPages(memory, place, known)
    return (
      <>
        <OpenPages pages={pages} active={place.tab} send={send} />
        <Block title="Groupes et disposition">
          {pages.open.length === 0 ? null : (
            <Button onClick={() => send({ _tag: "ClickedGroup" })}>Grouper les onglets libres</Button>
          )}
          <LayoutChoice pages={pages} model={model} send={send} />
          <SavedLayout pages={pages} send={send} />
          <div role="status">{note(model.note)}</div>
        </Block>
      </>
    )
  },
})
