/*
 * Turns a question, an optional excerpt of the page and an optional capture into one text that is
 * reported to the parent, which gets it only through the report of `send`. Each change of the
 * draft goes through `change`, which also stores it for the place, so a form that opens later can
 * take it up in `begin`. An excerpt comes in two steps: a click asks over the assistant line, and
 * the reply returns as a message that fills an editable field.
 */
import { Button } from "@ferrune/interface/kit"
import { component, focusElement, type Next, type Send } from "@ferrune/interface/runtime"
import type { AgencyReply } from "@ferrune/protocol"
import { assistantLine } from "../assistant-client.ts"
import { pageAddress } from "../domains/addresses.ts"
import { LongField, note, Picker } from "../pieces.tsx"
import type { Place } from "../place.ts"
import { LONGEST_QUESTION, TEMPLATES } from "./question.ts"
import { type QuestionDraft, questionDrafts, textOf } from "./question-draft.ts"

type Args = {
  readonly place: Place
  readonly text: string
  readonly picture: string | undefined
  /** Whether an answer is on its way. */
  readonly waiting: boolean
}

/**
 * `reading` covers only the request for an excerpt; whether an answer is on its way comes from the
 * parent as `waiting`.
 */
type Model = {
  readonly draft: QuestionDraft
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

/**
 * Serves both as the name of the question field and as the target of `focusElement`, so the two
 * must stay equal.
 */
const QUESTION = "AskForm.question"
/**
 * Caps the excerpt that is read as well as the one typed by hand. The question has its own limit,
 * so both can be within bounds while the joined text is still too long; `send` catches that.
 */
const LONGEST_EXCERPT = 2600

const read = assistantLine("workspace/ReadExcerpt")

/**
 * Leaves the model as it is while an answer is awaited or the question is blank, even if there is
 * an excerpt. A text that is too long only changes the note, so the draft stays there to be
 * shortened. The report is the third element, hence the empty list of commands before it.
 */
const send = (model: Model, waiting: boolean): Next<Model, Message, Report> => {
  const { draft } = model
  if (waiting || draft.question.trim() === "") return [model]
  const text = textOf(draft)
  if (text === undefined) return [{ ...model, note: "Réduisez le texte à 4 000 caractères maximum." }]
  return [model, [], { text, image: draft.picture }]
}

/**
 * Shows the changed draft and stores it in the same step. Once question and excerpt are both
 * blank, the earlier draft is stored in its place, so clearing a prepared question brings back
 * what it had pushed aside. A picture alone doesn't count as content here.
 */
const change = (model: Model, changes: Partial<QuestionDraft>, { place }: Args): Next<Model, Message, Report> => {
  const draft = { ...model.draft, ...changes }
  const isCleared = `${draft.question}${draft.excerpt ?? ""}`.trim() === ""
  return [{ ...model, draft }, [questionDrafts.keep(place, isCleared ? draft.earlier : draft)]]
}

const update = (model: Model, message: Message, args: Args): Next<Model, Message, Report> => {
  const { place, waiting } = args
  switch (message._tag) {
    case "TypedQuestion":
      return change(model, { question: message.text }, args)
    case "ChoseTemplate": {
      // `change` gives the command that stores the draft; it must be kept beside the focus, or the
      // chosen template would be lost when the form closes.
      const [next, commands = []] = change(model, { question: message.text }, args)
      return [next, [...commands, focusElement(QUESTION)]]
    }
    case "RemovedPicture":
      return change(model, { picture: undefined }, args)
    case "ClickedRead":
      // `reading` disables the button until the reply comes. The line to the assistant settles
      // even without an answer, by a refusal after its wait, so the button doesn't stay disabled.
      return [{ ...model, reading: true }, [read(place, { op: "Extract" }, (reply) => ({ _tag: "GotExcerpt", reply }))]]
    case "GotExcerpt": {
      const { ok, message: note, value } = message.reply
      const read = { ...model, reading: false, note }
      // A refusal or an empty value only changes the note and keeps the excerpt that was there. A
      // reply of 3000 characters is cut to its first 2600 and replaces the former excerpt.
      return ok && value ? change(read, { excerpt: value.slice(0, LONGEST_EXCERPT) }, args) : [read]
    }
    case "TypedExcerpt":
      return change(model, { excerpt: message.text }, args)
    case "RemovedExcerpt":
      // `null` takes the field away, whereas an excerpt emptied by typing is "" and keeps its
      // field.
      return change({ ...model, note: "Extrait retiré." }, { excerpt: null }, args)
    case "ClickedSend":
      return send(model, waiting)
    default:
      // Fails to type-check when a kind of message is added without a case above.
      return message satisfies never
  }
}

type ViewProps = Pick<Model, "draft"> & { readonly send: Send<Message> }

const Attachment = ({ draft: { picture }, send }: ViewProps) =>
  picture === undefined ? null : (
    <figure>
      <img src={picture} alt="Capture à envoyer" />
      <figcaption>{note("Cette capture sera envoyée au modèle de l’espace avec votre question.")}</figcaption>
      <Button onClick={() => send({ _tag: "RemovedPicture" })}>Retirer la capture</Button>
    </figure>
  )

const Excerpt = ({ draft: { excerpt }, send }: ViewProps) =>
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

/**
 * An empty `text` resumes the stored draft whole, if there is one. Otherwise a new draft is made
 * that carries the stored one as `earlier`, so it can come back afterwards. The new draft isn't
 * stored here, only at its first change.
 */
const begin = ({ place, text, picture }: Args): Next<Model, Message, Report> => {
  const earlier = questionDrafts.find(place)
  const prepared = { question: text.slice(0, LONGEST_QUESTION), excerpt: null, picture, earlier }
  const draft = text === "" && earlier !== undefined ? earlier : prepared
  const note =
    draft.question === ""
      ? "Aucun onglet joint. Relisez le texte avant envoi à Manage."
      : "Brouillon local. Vérifiez le contenu et l’espace avant envoi à Manage."
  return [{ draft, reading: false, note }, [focusElement(QUESTION)]]
}

/** Prepares a question; nothing of the page leaves before the user has read it here and sends it. */
export const AskForm = component<Args, Model, Message, Report>({
  name: "AskForm",
  init: begin,
  update,
  // The picker shows a template only while the question equals its text exactly; one more typed
  // character makes it fall back to the free question, whose value is "".
  view: (model, send, { place, waiting }) => (
    <>
      <Picker
        label="Modèle de question"
        options={TEMPLATES}
        value={TEMPLATES.find(({ value }) => value === model.draft.question)?.value ?? ""}
        chose={(text) => send({ _tag: "ChoseTemplate", text })}
      />
      <LongField
        label="Votre question"
        placeholder="Votre question…"
        rows={4}
        maxLength={LONGEST_QUESTION}
        name={QUESTION}
        value={model.draft.question}
        typed={(text) => send({ _tag: "TypedQuestion", text })}
      />
      <Attachment draft={model.draft} send={send} />
      {pageAddress(place.url) === "" ? null : (
        <Button disabled={model.reading} onClick={() => send({ _tag: "ClickedRead" })}>
          Lire un extrait local
        </Button>
      )}
      <Excerpt draft={model.draft} send={send} />
      <div role="status">{note(model.note)}</div>
      <Button primary disabled={waiting} onClick={() => send({ _tag: "ClickedSend" })}>
        Envoyer à Manage
      </Button>
    </>
  ),
})
