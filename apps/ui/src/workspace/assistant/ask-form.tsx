import { Button } from "@ferrune/interface/kit"
import { component, focusElement, type Next, type Send } from "@ferrune/interface/runtime"
import type { AgencyReply } from "@ferrune/protocol"
import { assistantLine } from "../assistant-client.ts"
import { pageAddress } from "../domains/addresses.ts"
import { LongField, note, Picker } from "../pieces.tsx"
import type { Place } from "../place.ts"
import { LONGEST_QUESTION, questionWith, TEMPLATES } from "./question.ts"

type Args = {
  readonly place: Place
  readonly text: string
  readonly picture: string | undefined
  /** Whether an answer is on its way. */
  readonly waiting: boolean
}

type Model = {
  readonly question: string
  readonly picture: string | undefined
  readonly excerpt: string | null
  readonly reading: boolean
  readonly note: string
}

type Message =
  | { readonly _tag: "TypedQuestion"; readonly text: string }
  | { readonly _tag: "ChoseTemplate"; readonly text: string }
  | { readonly _tag: "RemovedPicture" }
  | { readonly _tag: "ClickedRead" }
  | { readonly _tag: "GotExcerpt"; readonly reply: AgencyReply }
  | { readonly _tag: "TypedExcerpt"; readonly text: string }
  | { readonly _tag: "RemovedExcerpt" }
  | { readonly _tag: "ClickedSend" }

type Report = { readonly text: string; readonly image?: string | undefined }

const QUESTION = "AskForm.question"
const LONGEST_EXCERPT = 2600

const read = assistantLine("workspace/ReadExcerpt")

const send = (model: Model, waiting: boolean): Next<Model, Message, Report> => {
  if (waiting || model.question.trim() === "") return [model]
  const text = questionWith(model.question, model.excerpt ?? "")
  if (text === undefined) return [{ ...model, note: "Réduisez le texte à 4 000 caractères maximum." }]
  return [model, [], { text, image: model.picture }]
}

const gotExcerpt = (model: Model, { ok, message, value }: AgencyReply): Model => ({
  ...model,
  reading: false,
  note: message,
  excerpt: ok && value ? value.slice(0, LONGEST_EXCERPT) : model.excerpt,
})

const update = (model: Model, message: Message, { place, waiting }: Args): Next<Model, Message, Report> => {
  switch (message._tag) {
    case "TypedQuestion":
      return [{ ...model, question: message.text }]
    case "ChoseTemplate":
      return [{ ...model, question: message.text }, [focusElement(QUESTION)]]
    case "RemovedPicture":
      return [{ ...model, picture: undefined }]
    case "ClickedRead":
      return [{ ...model, reading: true }, [read(place, { op: "Extract" }, (reply) => ({ _tag: "GotExcerpt", reply }))]]
    case "GotExcerpt":
      return [gotExcerpt(model, message.reply)]
    case "TypedExcerpt":
      return [{ ...model, excerpt: message.text }]
    case "RemovedExcerpt":
      return [{ ...model, excerpt: null, note: "Extrait retiré." }]
    case "ClickedSend":
      return send(model, waiting)
    default:
      return message satisfies never
  }
}

type ViewProps = { readonly model: Model; readonly send: Send<Message> }

const Attachment = ({ model: { picture }, send }: ViewProps) =>
  picture === undefined ? null : (
    <figure>
      <img src={picture} alt="Capture à envoyer" />
      <figcaption>{note("Cette capture sera envoyée au modèle de l’espace avec votre question.")}</figcaption>
      <Button onClick={() => send({ _tag: "RemovedPicture" })}>Retirer la capture</Button>
    </figure>
  )

const Excerpt = ({ model: { excerpt }, send }: ViewProps) =>
  excerpt === null ? null : (
    <>
      <LongField
        label="Extrait à transmettre"
        rows={6}
        maxLength={LONGEST_EXCERPT}
        value={excerpt}
        typed={(text) => send({ _tag: "TypedExcerpt", text })}
      />
      <Button onClick={() => send({ _tag: "RemovedExcerpt" })}>Retirer l’extrait</Button>
    </>
  )

/** Prepares a question; nothing of the page leaves before the user has read it here and sends it. */
export const AskForm = component<Args, Model, Message, Report>({
  name: "AskForm",
  init: ({ text, picture }) => [
    {
      question: text.slice(0, LONGEST_QUESTION),
      picture,
      excerpt: null,
      reading: false,
      note:
        text === ""
          ? "Aucun onglet joint. Relisez le texte avant envoi à Manage."
          : "Brouillon local. Vérifiez le contenu et l’espace avant envoi à Manage.",
    },
    [focusElement(QUESTION)],
  ],
  update,
  view: (model, send, { place, waiting }) => (
    <>
      <Picker
        label="Modèle de question"
        options={TEMPLATES}
        value={TEMPLATES.find(({ value }) => value === model.question)?.value ?? ""}
        chose={(text) => send({ _tag: "ChoseTemplate", text })}
      />
      <LongField
        label="Votre question"
        placeholder="Votre question…"
        rows={4}
        maxLength={LONGEST_QUESTION}
        name={QUESTION}
        value={model.question}
        typed={(text) => send({ _tag: "TypedQuestion", text })}
      />
      <Attachment model={model} send={send} />
      {pageAddress(place.url) === "" ? null : (
        <Button disabled={model.reading} onClick={() => send({ _tag: "ClickedRead" })}>
          Lire un extrait local
        </Button>
      )}
      <Excerpt model={model} send={send} />
      <div role="status">{note(model.note)}</div>
      <Button primary disabled={waiting} onClick={() => send({ _tag: "ClickedSend" })}>
        Envoyer à Manage
      </Button>
    </>
  ),
})
