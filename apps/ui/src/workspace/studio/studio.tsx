/*
 * Lets the user draw on a capture, then save it, share it or hand it to the assistant. Messages
 * from the pen, the buttons and the commands go through `update`, which returns the next model,
 * the commands to run and, at the end, a report for the parent. Sending takes two steps: the
 * canvas is exported first, and the picture that comes back is then sent. Shapes and label are
 * also kept as a draft for the place, which is dropped on closing, on a successful reply or on
 * handing over for analysis.
 */
import { Button, glyphIcon, TextField } from "@ferrune/interface/kit"
import {
  component,
  focusElement,
  type Next,
  named,
  type Send,
  selectElementText,
  WithMounts,
} from "@ferrune/interface/runtime"
import type { AgencyReply } from "@ferrune/protocol"
import { ShowModal } from "../../app/show-modal.ts"
import { assistantLine } from "../assistant-client.ts"
import { editing } from "../editing.ts"
import { openLink } from "../open-link.ts"
import type { Place } from "../place.ts"
import { captureDrafts, type Drawing } from "./capture-draft.ts"
import { CANVAS, exportCopy, exportPicture } from "./export.ts"
import { Pen, type PenFact } from "./pen.ts"
import { SHAPE_KINDS, type ShapeKind } from "./shapes.ts"

type Args = { readonly place: Place; readonly picture: string }

type Model = Drawing & {
  /** Whether it lies above the page, which would take the pen's strokes before. */
  readonly lifted: boolean
  /** Whether the picture is there and the pen up. */
  readonly ready: boolean
  /**
   * True from the click until the reply, or until the export turns out too large. Meanwhile the
   * canvas and the choice of kind are inert, so the drawing can't change under the export.
   */
  readonly sending: boolean
  readonly status: string
  /** Where a shared picture can be seen. */
  readonly link: string
}

type Sending = "Save" | "Share"

type Message =
  | PenFact
  | { readonly _tag: "Lifted" }
  | { readonly _tag: "Refused" }
  | { readonly _tag: "ChoseKind"; readonly kind: ShapeKind }
  | { readonly _tag: "TypedLabel"; readonly text: string }
  | { readonly _tag: "ClickedUndo" }
  | { readonly _tag: "ClickedSend"; readonly op: Sending }
  | { readonly _tag: "GotPicture"; readonly op: Sending; readonly png: string | undefined }
  | { readonly _tag: "GotReply"; readonly reply: AgencyReply }
  | { readonly _tag: "ClickedAnalyse" }
  | { readonly _tag: "GotCopy"; readonly picture: string | undefined }
  | { readonly _tag: "AskedToClose" }

type StudioReport = { readonly _tag: "Closed" } | { readonly _tag: "Analyse"; readonly picture: string }

/**
 * These names tie an element in the view to the command that focuses or selects it, so both sides
 * must use the same constant.
 */
const LABEL = "Studio.label"
const LINK = "Studio.link"
/**
 * Goes to the assistant. The `send` that `Header`, `Footer` and the view receive is the
 * component's own dispatcher and hides this one there.
 */
const send = assistantLine("studio/Send")

/**
 * `ready` is false before the picture has loaded and while a stroke is under way, so no export
 * starts from an empty canvas or a half-drawn shape.
 */
const isFree = ({ ready, sending }: Model) => ready && !sending

const gotPicture = (
  model: Model,
  { op, png }: Extract<Message, { _tag: "GotPicture" }>,
  place: Place,
): Next<Model, Message, StudioReport> => {
  // Nothing will be sent, so no reply would come to end `sending`; it has to end here.
  if (png === undefined) return [{ ...model, sending: false, status: "Image trop volumineuse." }]
  const status = op === "Share" ? "Publication en attente de confirmation…" : "Enregistrement…"
  return [{ ...model, status }, [send(place, { op, png }, (reply) => ({ _tag: "GotReply", reply }))]]
}

/**
 * Brings the draft in line with the new shapes or label. A change of kind alone doesn't come
 * through here; the kind is stored with the next shape or label.
 */
const change = (model: Model, { place, picture }: Args): Next<Model, Message, StudioReport> => {
  const { shapes, kind, label } = model
  // With no shape and only blanks in the label there is nothing worth finding again, so the draft
  // is removed rather than kept empty.
  const isBlank = shapes.length === 0 && label.trim() === ""
  return [model, [captureDrafts.keep(place, isBlank ? undefined : { picture, shapes, kind, label })]]
}

const update = (model: Model, message: Message, args: Args): Next<Model, Message, StudioReport> => {
  const { place } = args
  switch (message._tag) {
    case "Lifted":
      return [{ ...model, lifted: true }]
    // A dropped stroke adds no shape, so all it needs is to lift the block that `BeganShape` set.
    case "Loaded":
    case "DroppedShape":
      return [{ ...model, ready: true }]
    // Closes without touching the draft, unlike the cases below, so earlier work on this capture
    // can still be found.
    case "Refused":
      return [model, [], { _tag: "Closed" }]
    case "FailedToLoad":
    case "AskedToClose":
      return [model, [captureDrafts.keep(place, undefined)], { _tag: "Closed" }]
    case "WantsLabel":
      return [model, [focusElement(LABEL)]]
    case "BeganShape":
      return [{ ...model, ready: false }]
    case "FinishedShape":
      // The model gets the shape first; the view then passes it to the pen, which redraws the
      // canvas with it.
      return change({ ...model, ready: true, shapes: [...model.shapes, message.shape] }, args)
    case "ChoseKind":
      // The label's field is in the view only while the kind is "Texte", so the focus goes there
      // just for that kind.
      return [{ ...model, kind: message.kind }, message.kind === "Texte" ? [focusElement(LABEL)] : []]
    case "TypedLabel":
      return change({ ...model, label: message.text }, args)
    case "ClickedUndo":
      return change({ ...model, shapes: model.shapes.slice(0, -1) }, args)
    case "ClickedSend": {
      const { op } = message
      // The buttons are disabled only while sending, so a click can still come before the picture
      // is ready or during a stroke. It's then ignored.
      if (!isFree(model)) return [model]
      // Clearing the old link takes its field away, so it can't be mistaken for the result of this
      // sending.
      return [{ ...model, sending: true, link: "" }, [exportPicture({}, (png) => ({ _tag: "GotPicture", op, png }))]]
    }
    case "GotPicture":
      return gotPicture(model, message, place)
    case "GotReply": {
      // A failed reply gives no link even if it carries a value, and a successful one without a
      // value gives none either. In both cases the link field stays hidden.
      const { ok, message: status, value } = message.reply
      const link = ok ? (value ?? "") : ""
      // On failure the draft stays, so the drawing outlives a failed attempt. On success it goes,
      // though the shapes remain on screen, and a further stroke or edit of the label keeps a
      // draft again.
      return [
        { ...model, sending: false, status, link },
        [...(ok ? [captureDrafts.keep(place, undefined)] : []), ...(link === "" ? [] : [selectElementText(LINK)])],
      ]
    }
    case "ClickedAnalyse":
      return [model, isFree(model) ? [exportCopy({}, (picture) => ({ _tag: "GotCopy", picture }))] : []]
    case "GotCopy":
      if (message.picture === undefined) return [{ ...model, status: "Capture trop volumineuse." }]
      // The draft is dropped only once a copy exists; a capture that is too large leaves the
      // studio open with everything in place.
      return [model, [captureDrafts.keep(place, undefined)], { _tag: "Analyse", picture: message.picture }]
    default:
      // Stops compiling when a message is added to the union without a case of its own.
      return message satisfies never
  }
}

type ViewProps = { readonly model: Model; readonly send: Send<Message> }

const Header = ({ model, send }: ViewProps) => (
  <header>
    <strong>Capture</strong>
    <nav class="segmented" inert={model.sending}>
      {SHAPE_KINDS.map((kind) => (
        <button
          key={kind}
          type="button"
          aria-pressed={kind === model.kind}
          onClick={() => send({ _tag: "ChoseKind", kind })}
        >
          {kind}
        </button>
      ))}
    </nav>
    {model.kind === "Texte" ? (
      <TextField
        label="Texte à ajouter"
        placeholder="Texte à ajouter"
        name={LABEL}
        maxLength={80}
        value={model.label}
        typed={(text) => send({ _tag: "TypedLabel", text })}
      />
    ) : null}
    <Button disabled={model.sending || model.shapes.length === 0} onClick={() => send({ _tag: "ClickedUndo" })}>
      {glyphIcon("reopen")}
      Annuler le tracé
    </Button>
    <Button onClick={() => send({ _tag: "AskedToClose" })}>Fermer</Button>
  </header>
)

const Footer = ({ model, place, send }: ViewProps & { readonly place: Place }) => (
  <footer>
    <p role="status">{model.status}</p>
    {model.link === "" ? null : (
      <>
        <input
          class="input cut"
          readOnly
          aria-label="Lien Ferrune Share"
          value={model.link}
          {...named(LINK)}
          onClick={(event) => event.currentTarget.select()}
        />
        <Button onClick={() => openLink(place, model.link)}>Ouvrir</Button>
      </>
    )}
    <Button disabled={model.sending} onClick={() => send({ _tag: "ClickedAnalyse" })}>
      Analyser avec Manage
    </Button>
    <Button disabled={model.sending} onClick={() => send({ _tag: "ClickedSend", op: "Save" })}>
      Enregistrer le PNG
    </Button>
    <Button primary disabled={model.sending} onClick={() => send({ _tag: "ClickedSend", op: "Share" })}>
      Partager avec Ferrune
    </Button>
  </footer>
)

/** Draws on a picture of the page. What a mask covers is gone from whatever leaves here. */
export const Studio = component<Args, Model, Message, StudioReport>({
  name: "Studio",
  init: ({ place, picture }) => {
    const draft = captureDrafts.find(place)
    // A draft is taken up only if it was drawn on this very picture. Shapes are stored in picture
    // pixels and would lie in the wrong places on another capture.
    const { shapes, kind, label }: Drawing =
      draft?.picture === picture ? draft : { shapes: [], kind: "Cadre", label: "" }
    const status = "Capture locale · masquez les informations sensibles avant tout partage."
    return [{ lifted: false, shapes, kind, label, ready: false, sending: false, status, link: "" }]
  },
  update,
  // Any answer other than "lifted" counts as a refusal and closes the studio.
  subscriptions: (_, { place }) => [editing(place, (answer) => ({ _tag: answer === "lifted" ? "Lifted" : "Refused" }))],
  // The canvas is mounted only after `lifted`, and the picture starts loading with it. The order
  // is therefore lifted, loaded, ready.
  view: (model, send, { place, picture }) => (
    <WithMounts mounts={[ShowModal({}, () => send({ _tag: "AskedToClose" }))]}>
      <dialog class="studio whole-window float" aria-label="Annoter la capture">
        <Header model={model} send={send} />
        <section inert={model.sending}>
          {model.lifted ? (
            <WithMounts mounts={[Pen({ picture, shapes: model.shapes, kind: model.kind, label: model.label }, send)]}>
              <canvas {...named(CANVAS)} />
            </WithMounts>
          ) : null}
        </section>
        <Footer model={model} place={place} send={send} />
      </dialog>
    </WithMounts>
  ),
})
