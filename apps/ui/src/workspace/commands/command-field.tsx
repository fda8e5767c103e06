/*
 * Offers a command list that is filtered while typing and worked from the keyboard. Focus starts
 * in the text field, and the model's index says which row is highlighted. Update and List both
 * read commandGroups with the same query and arguments, so the index means the same entry in both.
 * A chosen deed goes through perform, which either reports a panel to the parent or sends a
 * request to the assistant, the service or the link opener.
 */
import { IconButton } from "@ferrune/interface/kit"
import { component, focusElement, type Next, named, revealElement, type Send } from "@ferrune/interface/runtime"
import { SearchField } from "../../overlay/search/index.ts"
import { assistantLine } from "../assistant-client.ts"
import { sendOpenLink } from "../open-link.ts"
import type { PanelArgs, PanelName } from "../panel/model.ts"
import { tellService } from "../service-client.ts"
import { commandGroups, type Deed, type Entry } from "./command-list.ts"

type Args = Pick<PanelArgs, "place" | "memory" | "known" | "sync">
/**
 * at counts through all groups in a row, from 0, not within one group.
 */
type Model = { readonly query: string; readonly at: number }

type Message =
  | { readonly _tag: "Typed"; readonly query: string }
  | { readonly _tag: "Moved"; readonly by: number }
  | { readonly _tag: "Chose"; readonly deed: Deed }
  | { readonly _tag: "ChoseSelected" }
  | { readonly _tag: "AskedToClose" }

type Report =
  { readonly _tag: "ChosePanel"; readonly name: PanelName; readonly text?: string } | { readonly _tag: "ClosedPanel" }

/**
 * These names tie elements to effects: focusElement looks for the field's name, revealElement for
 * that of the selected row.
 */
const FIELD = "CommandField.field"
const SELECTED = "CommandField.selected"

const ask = assistantLine("workspace/CommandField")

/**
 * Flattens the groups in the order they are drawn. List numbers its rows in that same order; if
 * the two differed, Enter would perform another command than the highlighted one.
 */
const entriesOf = ({ query }: Model, args: Args): ReadonlyArray<Entry> =>
  commandGroups(query, args).flatMap(({ entries }) => entries)

const perform = (model: Model, deed: Deed, { place }: Args): Next<Model, Message, Report> => {
  switch (deed._tag) {
    case "Panel":
      // The new tag has to come after the spread to replace the deed's own: a "Panel" deed named
      // "Pins" leaves as "ChosePanel" with the same name and text.
      return [model, [], { ...deed, _tag: "ChosePanel" }]
    case "Open":
      return [model, [sendOpenLink(place, deed.url)]]
    case "Assistant":
      return [model, [ask(place, { op: deed.op, text: deed.text ?? "" })]]
    case "Profiles":
      return [model, [tellService(place, { op: "Profiles", text: "" })]]
    default:
      return deed satisfies never
  }
}

const update = (model: Model, message: Message, args: Args): Next<Model, Message, Report> => {
  switch (message._tag) {
    case "Typed":
      // Another query gives another list, so the highlight returns to the first row rather than
      // pointing at an unrelated one.
      return [{ query: message.query, at: 0 }, [revealElement(SELECTED)]]
    case "Moved": {
      // At least 1, because a remainder by 0 would turn the index into NaN when nothing matches.
      const count = Math.max(1, entriesOf(model, args).length)
      // Adding count before the remainder keeps the index from going negative. With 5 entries,
      // going up from 0 gives (0 - 1 + 5) % 5 = 4, and going down from 4 gives 0.
      return [{ ...model, at: (model.at + message.by + count) % count }, [revealElement(SELECTED)]]
    }
    case "Chose":
      return perform(model, message.deed, args)
    case "ChoseSelected": {
      // Undefined when the list is empty, or when it became shorter than the index, for instance
      // after tabs were closed. Enter then does nothing.
      const entry = entriesOf(model, args)[model.at]
      return entry === undefined ? [model] : perform(model, entry.deed, args)
    }
    case "AskedToClose":
      return [model, [], { _tag: "ClosedPanel" }]
    default:
      return message satisfies never
  }
}

/**
 * Partial makes a lookup possibly undefined, which is how other keys are told apart from these
 * three.
 */
const KEYS: Readonly<Partial<Record<string, Message>>> = {
  ArrowDown: { _tag: "Moved", by: 1 },
  ArrowUp: { _tag: "Moved", by: -1 },
  Enter: { _tag: "ChoseSelected" },
}

const LIST = "workspace-commands"
/**
 * Used for the row's id and for the field's highlighted value; the two must agree for the field to
 * point at the right option.
 */
const idOf = (at: number) => `workspace-command-${at}`

type Sending = { readonly model: Model; readonly send: Send<Message> }

const Field = ({ model, send }: Sending) => (
  <div class="line-field">
    <SearchField
      class="input cut"
      label="Commande"
      placeholder="Action, client, application…"
      name={FIELD}
      maxLength={80}
      value={model.query}
      list={LIST}
      highlighted={idOf(model.at)}
      typed={(query) => send({ _tag: "Typed", query })}
      pressed={(key) => {
        const message = KEYS[key]
        if (message !== undefined) send(message)
        // Tells the search field whether the key was taken as a command or is left to ordinary
        // typing.
        return message !== undefined
      }}
    />
    <IconButton icon="close" label="Fermer" onClick={() => send({ _tag: "AskedToClose" })} />
  </div>
)

type RowProps = {
  readonly entry: Entry
  readonly at: number
  readonly selected: boolean
  readonly sync: PanelArgs["sync"]
  readonly send: Send<Message>
}

/**
 * Only the selected row carries the SELECTED name, so that revealing finds one element. A click
 * sends the row's own deed and doesn't depend on the index.
 */
const Row = ({ entry: { label, deed }, at, selected, sync, send }: RowProps) => (
  <button
    type="button"
    role="option"
    id={idOf(at)}
    class={selected ? "entry ink highlighted" : "entry ink"}
    aria-selected={selected}
    {...(selected ? named(SELECTED) : {})}
    onClick={() => send({ _tag: "Chose", deed })}
  >
    <span class="label">{label}</span>
    {deed._tag === "Profiles" && sync !== "off" ? <span class="sync-dot" data-sync={sync} /> : null}
  </button>
)

const List = ({ model, args, send }: Sending & { readonly args: Args }) => {
  // Runs on across the groups and starts anew with each render: if the first group has 3 entries,
  // they get 0 to 2 and the next group begins at 3. Rows must therefore be made in display order.
  let count = 0
  const row = (entry: Entry) => {
    const at = count++
    return (
      <Row key={`${at} ${entry.label}`} entry={entry} at={at} selected={at === model.at} sync={args.sync} send={send} />
    )
  }
  return (
    <div id={LIST} class="commands" role="listbox" aria-label="Commandes" tabIndex={-1}>
      {commandGroups(model.query, args).map(({ title, entries }) => (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset has no place in a list of options
        <div key={title} role="group" aria-label={title || undefined}>
          {title === "" ? null : <h3>{title}</h3>}
          {entries.map(row)}
        </div>
      ))}
    </div>
  )
}

/** Everything that the workspace can do, by its name. */
export const CommandField = component<Args, Model, Message, Report>({
  name: "CommandField",
  init: () => [{ query: "", at: 0 }, [focusElement(FIELD)]],
  update,
  view: (model, send, args) => (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape belongs to whatever in it has the keyboard
    <div
      class="command-field"
      onKeyDown={(event) => {
        // During text composition Escape belongs to the input method, which uses it to cancel the
        // composition, so the panel must stay open.
        if (event.key !== "Escape" || event.isComposing) return
        event.preventDefault()
        send({ _tag: "AskedToClose" })
      }}
    >
      <Field model={model} send={send} />
      <List model={model} args={args} send={send} />
    </div>
  ),
})
