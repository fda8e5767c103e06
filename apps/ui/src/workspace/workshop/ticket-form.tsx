/*
 * Writes a support request, has it checked, sends it and keeps a draft of it per place. The steps
 * run from Editing to Checked to Sending, then to Answered, or back to Editing when the reply
 * isn't ok. Typing and sending go through keep, so the draft follows the model. Form reports
 * facts, and TicketForm passes them to the parent with a second fact that keeps the status line
 * and the working flag in step.
 */
import { Button, TextField } from "@ferrune/interface/kit"
import { component, type Next, type Send } from "@ferrune/interface/runtime"
import { type AgencyReply, supportUrl } from "@ferrune/protocol"
import { assistantLine } from "../assistant-client.ts"
import { pageAddress } from "../domains/addresses.ts"
import { pageDraftsOf } from "../drafts.ts"
import { openLink } from "../open-link.ts"
import { LongField, note } from "../pieces.tsx"
import type { Place } from "../place.ts"
import type { ContentFact, ContentProps } from "./model.ts"

type Args = ContentProps & { readonly recipient: string }

type Draft = {
  readonly subject: string
  readonly text: string
  /** Whether it was sent without an answer, as far as this form has heard. */
  readonly unconfirmed: boolean
}

/**
 * The draft's fields are what outlives the form. The step isn't kept, so a form opened again
 * begins at Editing.
 */
type Model = Draft & {
  readonly step: "Editing" | "Checked" | "Sending" | "Answered"
  /** Where the request can be read once it is sent. */
  readonly address: string
}

type Message =
  | { readonly _tag: "TypedSubject"; readonly text: string }
  | { readonly _tag: "TypedText"; readonly text: string }
  | { readonly _tag: "ClickedCheck" }
  | { readonly _tag: "ClickedEdit" }
  | { readonly _tag: "ClickedSend" }
  | { readonly _tag: "GotReply"; readonly reply: AgencyReply }

/**
 * Cuts the address in the prefilled description, so that a very long one doesn't fill the field.
 */
const LONGEST_ADDRESS = 1200

const ask = assistantLine("workshop/Ticket")

const drafts = pageDraftsOf<Draft>("Ticket")

/**
 * An address that can't be parsed gives null, and the subject then ends after the separator.
 */
const subjectFor = ({ url }: Place) => `Anomalie · ${URL.parse(url)?.hostname ?? ""}`

/**
 * Keeps the draft, or removes it once nothing of the user's is left. With an empty text, the
 * prefilled subject counts as nothing, but a subject such as "Lien cassé" is worth keeping.
 */
const keep = (place: Place, { subject, text, unconfirmed }: Draft) => {
  const isCleared = text.trim() === "" && (subject.trim() === "" || subject === subjectFor(place))
  return drafts.keep(place, isCleared ? undefined : { subject, text, unconfirmed })
}

const update = (model: Model, message: Message, { place, recipient }: Args): Next<Model, Message, ContentFact> => {
  const { subject, text } = model
  switch (message._tag) {
    case "TypedSubject": {
      const next = { ...model, subject: message.text }
      return [next, [keep(place, next)]]
    }
    case "TypedText": {
      const next = { ...model, text: message.text }
      return [next, [keep(place, next)]]
    }
    case "ClickedCheck":
      // A blank subject or text leaves the model as it is, so the form stays in Editing.
      return [subject.trim() === "" || text.trim() === "" ? model : { ...model, step: "Checked" }]
    case "ClickedEdit":
      return [{ ...model, step: "Editing" }]
    case "ClickedSend": {
      const request = { op: "Ticket", subject, text, recipient } as const
      return [
        { ...model, step: "Sending" },
        [
          keep(place, { subject, text, unconfirmed: true }),
          ask(place, request, (reply) => ({ _tag: "GotReply", reply })),
        ],
        { _tag: "Working", working: true },
      ]
    }
    case "GotReply": {
      const { ok, value, message: told } = message.reply
      // What wasn't sent can be mended and sent again.
      const step = ok ? "Answered" : "Editing"
      // A reply of either kind settles the doubt, so the mark goes. Without a value the address
      // falls back to the general support page, which also puts the link on show after a failed
      // attempt.
      const next: Model = { ...model, unconfirmed: false, step, address: value || `${supportUrl}espace` }
      // A sent request needs no draft any more; a failed one is stored again, now without the
      // mark.
      return [next, [ok ? drafts.keep(place, undefined) : keep(place, next)], { _tag: "Told", text: told }]
    }
    default:
      return message satisfies never
  }
}

const Buttons = ({ model, send }: { readonly model: Model; readonly send: Send<Message> }) => {
  if (model.step === "Editing")
    return <Button onClick={() => send({ _tag: "ClickedCheck" })}>Vérifier la demande</Button>
  // An answered request can be neither edited nor sent again from this form.
  if (model.step === "Answered") return null
  // Both buttons are disabled while the request is out, so it can't be sent twice or edited under
  // way.
  const sending = model.step === "Sending"
  return (
    <div class="choices">
      <Button disabled={sending} onClick={() => send({ _tag: "ClickedEdit" })}>
        Modifier
      </Button>
      <Button primary disabled={sending} onClick={() => send({ _tag: "ClickedSend" })}>
        Envoyer à Support
      </Button>
    </div>
  )
}

const Form = component<Args, Model, Message, ContentFact>({
  name: "TicketForm",
  // A kept draft wins over the prefilled text. The prefilled one isn't stored until the user types
  // or sends.
  init: ({ place }) => {
    const draft = drafts.find(place) ?? {
      subject: subjectFor(place),
      text: `Page concernée · ${pageAddress(place.url).slice(0, LONGEST_ADDRESS)}\n\nProblème observé\n`,
      unconfirmed: false,
    }
    // An unconfirmed draft gets the support link at once, since the user should look there before
    // trying again.
    return [{ ...draft, step: "Editing", address: draft.unconfirmed ? `${supportUrl}espace` : "" }]
  },
  update,
  view: (model, send, args) => (
    <>
      <TextField
        label="Objet de la demande"
        maxLength={200}
        readOnly={model.step !== "Editing"}
        value={model.subject}
        typed={(text) => send({ _tag: "TypedSubject", text })}
      />
      <LongField
        label="Description de la demande"
        rows={7}
        maxLength={8000}
        readOnly={model.step !== "Editing"}
        value={model.text}
        typed={(text) => send({ _tag: "TypedText", text })}
      />
      {note("Vérifiez l’adresse, le compte et le contenu avant envoi.")}
      {model.unconfirmed ? note("Envoi non confirmé. Consultez Support avant de réessayer.") : null}
      <Buttons model={model} send={send} />
      {model.address === "" ? null : (
        <Button onClick={() => openLink(args.place, model.address)}>Consulter Support</Button>
      )}
    </>
  ),
})

/** A request to the support service, read once more before it goes. */
export const TicketForm = (props: Args) => (
  <Form
    {...props}
    onReport={(fact) => {
      // Two facts come from Form. Working is followed by the text "Envoi…", and Told by the end of
      // working, which makes the workshop's controls usable again.
      props.tell(fact)
      if (fact._tag === "Told") props.tell({ _tag: "Working", working: false })
      else props.tell({ _tag: "Told", text: "Envoi…" })
    }}
  />
)
