/*
 * Draws the open panel: a header with its title and a way to close it, and below it the content
 * that belongs to the panel's name. Nothing is kept here; the model comes in through the props,
 * and what the user does goes out through `send` to the update, which hands back a new model.
 * Panels that ask the service share the one `results` of the model, so each shows whatever the
 * last request brought.
 */
import { Button, IconButton } from "@ferrune/interface/kit"
import { named, type Send } from "@ferrune/interface/runtime"
import { managePage } from "@ferrune/protocol"
import { AskForm } from "../assistant/ask-form.tsx"
import { Calculators } from "../calculators/calculators.tsx"
import { ClientPanel } from "../client/client-panel.tsx"
import { CommandField } from "../commands/command-field.tsx"
import { DeskPanel } from "../look/desk-panel.tsx"
import { LinkButton } from "../pieces.tsx"
import { PinsPanel } from "../pins/pins-panel.tsx"
import { Workshop } from "../workshop/workshop.tsx"
import type { Message } from "./message.ts"
import { type Model, type OpenPanel, PANEL_TITLES, type PanelArgs } from "./model.ts"
import { THREAD_END } from "./replies.ts"
import { ResultList } from "./results.tsx"
import { SearchPanel, SitesPanel } from "./search.tsx"

type Props = PanelArgs & { readonly model: Model; readonly panel: OpenPanel; readonly send: Send<Message> }

/**
 * The empty element at the end carries the name that `inThread` reveals after an answer, so it
 * must stay last for the newest text to come into view. Without entries there is no such element.
 * The position is part of each key because the same text can occur twice.
 */
const Thread = ({ thread }: Pick<Model, "thread">) =>
  thread.length === 0 ? null : (
    <div class="thread">
      {thread.map(({ mine, text }, at) => (
        <p key={`${at} ${text}`} class={mine ? "note" : "answer"}>
          {text}
        </p>
      ))}
      <span {...named(THREAD_END)} />
    </div>
  )

/**
 * Joins the thread, the question form and the results. The answers themselves go to the thread,
 * while `results` holds the short status, a refusal or rows.
 */
const AskPanel = ({ place, model, panel, send }: Props) => {
  // Holds for any request that the user waits for, the history included, so a second one can't be
  // started from the history button before the first is answered.
  const waiting = model.results._tag === "Waiting"
  return (
    <>
      <Thread thread={model.thread} />
      <AskForm
        place={place}
        text={panel.text}
        picture={panel.picture}
        waiting={waiting}
        onReport={({ text, image }) =>
          send({ _tag: "Asked", request: { op: "Ask", text, ...(image === undefined ? {} : { image }) } })
        }
      />
      <ResultList place={place} results={model.results} send={send} />
      <Button disabled={waiting} onClick={() => send({ _tag: "Asked", request: { op: "History", text: "" } })}>
        Historique Manage
      </Button>
      <LinkButton place={place} url={managePage("/manage/ai-chat")}>
        Ouvrir la conversation
      </LinkButton>
    </>
  )
}

/**
 * Makes no request of its own: the rows are those already in `results` when it is drawn.
 */
const FeedPanel = ({ place, model, send }: Props) => (
  <>
    <LinkButton place={place} url={managePage("/manage/notifications")}>
      Tout afficher
    </LinkButton>
    <ResultList place={place} results={model.results} send={send} />
  </>
)

/**
 * Chooses the content by name. Desk, Pins and the calculators get no `send`, so they can't change
 * this panel's model; the others report back through it.
 */
const content = (props: Props) => {
  const { place, memory, known, sync, panel, send } = props
  switch (panel.name) {
    case "Desk":
      return <DeskPanel place={place} memory={memory} />
    case "Commands":
      return <CommandField place={place} memory={memory} known={known} sync={sync} onReport={send} />
    case "Agency":
      return <Workshop place={place} memory={memory} known={known} text={panel.text} onReport={send} />
    case "Client":
      return <ClientPanel place={place} memory={memory} known={known} chosePanel={send} />
    case "Vat":
      return <Calculators />
    case "Sites":
      return <SitesPanel {...props} />
    case "Search":
      return <SearchPanel {...props} />
    case "Ask":
      return <AskPanel {...props} />
    case "Feed":
      return <FeedPanel {...props} />
    case "Pins":
      return <PinsPanel place={place} memory={memory} />
    // Fails to compile when a name is added to `PanelName` without a case here.
    default:
      return panel.name satisfies never
  }
}

/**
 * The command panel has no header and so no close button from here, but its title still names the
 * section for screen readers.
 */
export const PanelBody = (props: Props) => {
  const { panel, send } = props
  const title = PANEL_TITLES[panel.name]
  return (
    <section class="workspace-panel" lang="fr" aria-label={title}>
      {panel.name === "Commands" ? null : (
        <header>
          <h2>{title}</h2>
          <IconButton small icon="close" label="Fermer" onClick={() => send({ _tag: "ClosedPanel" })} />
        </header>
      )}
      {content(props)}
    </section>
  )
}
