/*
 * Lists the open tabs with their estimated memory, lets the user put inactive ones to sleep and
 * brings a tab to the front when its row is chosen. Opening the block or pressing a button sends
 * `Asked`, whose reply comes back as `GotReply` and replaces both the status text and the list.
 * Rows are kept just as the assistant last gave them; nothing is worked out here about which tabs
 * may sleep.
 */
import { Button } from "@ferrune/interface/kit"
import { component, type Next } from "@ferrune/interface/runtime"
import type { AgencyReply } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { assistantLine } from "../assistant-client.ts"
import { Block, note } from "../pieces.tsx"
import type { Place } from "../place.ts"

const Used = Schema.Struct({ id: Schema.String, title: Schema.String, mb: Schema.Number, asleep: Schema.Boolean })
type Used = typeof Used.Type

type Model = { readonly message: string; readonly tabs: ReadonlyArray<Used> | null }

type Message =
  | { readonly _tag: "Asked"; readonly op: "Monitor" | "Sleep" }
  | { readonly _tag: "GotReply"; readonly reply: AgencyReply }
  | { readonly _tag: "ChoseTab"; readonly id: string }

/**
 * Parses the JSON text and checks its shape in one go; text that isn't JSON, or one tab that
 * doesn't fit, gives no list at all.
 */
const decode = Schema.decodeUnknownOption(Schema.fromJsonString(Schema.Array(Used)))
const ask = assistantLine("workspace/TabMemory")

const update = (model: Model, message: Message, { place }: { readonly place: Place }): Next<Model, Message> => {
  switch (message._tag) {
    case "Asked":
      // The old list stays in view until the reply is there.
      return [model, [ask(place, { op: message.op }, (reply) => ({ _tag: "GotReply", reply }))]]
    case "GotReply": {
      const { message: text, value } = message.reply
      // A value that can't be decoded takes the list away and leaves the message alone, so old
      // sizes never stand beside a newer message.
      return [{ message: text, tabs: Option.getOrNull(decode(value)) }]
    }
    case "ChoseTab":
      // No reply is turned into a message here, so choosing a tab leaves the list as it is.
      return [model, [ask(place, { op: "Focus", text: message.id })]]
    default:
      return message satisfies never
  }
}

const sizeOf = ({ mb, asleep }: Used): string => {
  // Sleep goes before size: a sleeping tab shows "Veille" even if it has a number of megabytes.
  if (asleep) return "Veille"
  return mb === 0 ? "—" : `${mb} Mo`
}

const summaryOf = (tabs: ReadonlyArray<Used>): string => {
  // Sleeping tabs count towards the total as well: 120 awake and 80 asleep give "≈ 200 Mo · 1 en
  // veille".
  const total = tabs.reduce((sum, { mb }) => sum + mb, 0)
  return `≈ ${total} Mo · ${tabs.filter(({ asleep }) => asleep).length} en veille`
}

/** How much memory the tabs take, and a way to put those at rest that aren't in use. */
export const TabMemory = component<{ readonly place: Place }, Model, Message>({
  name: "TabMemory",
  // Null means that there is no list to show; an empty list would still show a summary of 0.
  init: () => [{ message: "", tabs: null }],
  update,
  view: ({ message, tabs }, send) => (
    <Block title="Mémoire des onglets" opened={(open) => open && send({ _tag: "Asked", op: "Monitor" })}>
      {note("Estimations par processus. Les onglets actifs, en cours d’édition ou de lecture restent ouverts.")}
      <div class="choices">
        <Button onClick={() => send({ _tag: "Asked", op: "Sleep" })}>Veille des onglets inactifs</Button>
        <Button onClick={() => send({ _tag: "Asked", op: "Monitor" })}>Actualiser</Button>
      </div>
      <div role="status">{note(message)}</div>
      {tabs === null ? null : (
        <>
          {note(summaryOf(tabs))}
          {tabs.map((tab) => (
            <button key={tab.id} type="button" class="entry ink" onClick={() => send({ _tag: "ChoseTab", id: tab.id })}>
              <span class="label">{tab.title || "Onglet"}</span>
              <span class="count">{sizeOf(tab)}</span>
            </button>
          ))}
        </>
      )}
    </Block>
  ),
})
