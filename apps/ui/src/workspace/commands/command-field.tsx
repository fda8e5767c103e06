import { IconButton, TextField } from "@ferrune/interface/kit"
import { component, focusElement, type Next, named, revealElement, type Send } from "@ferrune/interface/runtime"
import { assistantLine } from "../assistant-client.ts"
import { sendOpenLink } from "../open-link.ts"
import type { PanelArgs, PanelName } from "../panel/model.ts"
import { tellService } from "../service-client.ts"
import { commandGroups, type Deed, type Entry } from "./command-list.ts"

type Args = Pick<PanelArgs, "place" | "memory" | "known" | "sync">
type Model = { readonly query: string; readonly at: number }

type Message =
  | { readonly _tag: "Typed"; readonly query: string }
  | { readonly _tag: "Moved"; readonly by: number }
  | { readonly _tag: "Chose"; readonly deed: Deed }
  | { readonly _tag: "ChoseSelected" }
  | { readonly _tag: "AskedToClose" }

type Report =
  { readonly _tag: "ChosePanel"; readonly name: PanelName; readonly text?: string } | { readonly _tag: "ClosedPanel" }

const FIELD = "CommandField.field"
const SELECTED = "CommandField.selected"

const ask = assistantLine("workspace/CommandField")

const entriesOf = ({ query }: Model, args: Args): ReadonlyArray<Entry> =>
  commandGroups(query, args).flatMap(({ entries }) => entries)

const perform = (model: Model, deed: Deed, { place }: Args): Next<Model, Message, Report> => {
  switch (deed._tag) {
    case "Panel":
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
      return [{ query: message.query, at: 0 }, [revealElement(SELECTED)]]
    case "Moved": {
      const count = Math.max(1, entriesOf(model, args).length)
      return [{ ...model, at: (model.at + message.by + count) % count }, [revealElement(SELECTED)]]
    }
    case "Chose":
      return perform(model, message.deed, args)
    case "ChoseSelected": {
      const entry = entriesOf(model, args)[model.at]
      return entry === undefined ? [model] : perform(model, entry.deed, args)
    }
    case "AskedToClose":
      return [model, [], { _tag: "ClosedPanel" }]
    default:
      return message satisfies never
  }
}

const KEYS: Readonly<Partial<Record<string, Message>>> = {
  Escape: { _tag: "AskedToClose" },
  ArrowDown: { _tag: "Moved", by: 1 },
  ArrowUp: { _tag: "Moved", by: -1 },
  Enter: { _tag: "ChoseSelected" },
}

const Field = ({ model, send }: { readonly model: Model; readonly send: Send<Message> }) => (
  <div class="line-field">
    <TextField
      label="Commande"
      placeholder="Action, client, application…"
      name={FIELD}
      maxLength={80}
      value={model.query}
      typed={(query) => send({ _tag: "Typed", query })}
      pressed={(key) => {
        const message = KEYS[key]
        if (message !== undefined) send(message)
        return message !== undefined
      }}
    />
    <IconButton icon="close" label="Fermer" onClick={() => send({ _tag: "AskedToClose" })} />
  </div>
)

type RowProps = {
  readonly entry: Entry
  readonly selected: boolean
  readonly sync: PanelArgs["sync"]
  readonly send: Send<Message>
}

const Row = ({ entry: { label, deed }, selected, sync, send }: RowProps) => (
  <button
    type="button"
    class={selected ? "entry ink highlighted" : "entry ink"}
    aria-current={selected || undefined}
    {...(selected ? named(SELECTED) : {})}
    onClick={() => send({ _tag: "Chose", deed })}
  >
    <span class="label">{label}</span>
    {deed._tag === "Profiles" && sync !== "off" ? <span class="sync-dot" data-sync={sync} /> : null}
  </button>
)

/** Everything that the workspace can do, by its name. */
export const CommandField = component<Args, Model, Message, Report>({
  name: "CommandField",
  init: () => [{ query: "", at: 0 }, [focusElement(FIELD)]],
  update,
  view: (model, send, args) => {
    const groups = commandGroups(model.query, args)
    const selected = groups.flatMap(({ entries }) => entries)[model.at]
    return (
      <>
        <Field model={model} send={send} />
        <div class="commands">
          {groups.map(({ title, entries }) => (
            <section key={title}>
              {title === "" ? null : <h3>{title}</h3>}
              {entries.map((entry, at) => (
                <Row
                  key={`${at} ${entry.label}`}
                  entry={entry}
                  selected={entry === selected}
                  sync={args.sync}
                  send={send}
                />
              ))}
            </section>
          ))}
        </div>
      </>
    )
  },
})
