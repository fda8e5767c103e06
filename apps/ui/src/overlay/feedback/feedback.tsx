/*
 * Shows the feedback sheet and sends what is written in it as one report. The form lives in the
 * layer's model, while whether it is being sent or has failed comes from the overlay in the
 * browser state. The button and the keyboard shortcut both send "PressedSend", and `update` checks
 * `canSend` before a command goes out. The form is left as it is on sending, so a failed report
 * can be sent again without typing it anew.
 */
import {
  activeTab,
  Button,
  Dialog,
  glyphIcon,
  SegmentedChoice,
  systemWindowButtons,
  TextField,
} from "@ferrune/interface/kit"
import { focusElement, named, onDocument } from "@ferrune/interface/runtime"
import { type BrowserState, type FeedbackKind, MAX_FEEDBACK_DETAILS, MAX_FEEDBACK_TITLE } from "@ferrune/protocol"
import type { ComponentChildren } from "preact"
import { sendCommand } from "../../bridge/index.ts"
import { countLabel } from "../counts.ts"
import { defineLayer, type LayerModel, type LayerNext, type LayerProps } from "../layer/index.ts"

export type Form = {
  readonly kind: FeedbackKind
  readonly title: string
  readonly details: string
  readonly screenshot: boolean
  readonly diagnostics: boolean
}

/**
 * Cancel sends "PressedEscape", which is not in this union, so `update` has no case for it.
 */
type FeedbackMessage =
  | { readonly _tag: "PickedKind"; readonly kind: FeedbackKind }
  | { readonly _tag: "TypedTitle"; readonly value: string }
  | { readonly _tag: "TypedDetails"; readonly value: string }
  | { readonly _tag: "ToggledScreenshot" }
  | { readonly _tag: "ToggledDiagnostics" }
  | { readonly _tag: "PressedSend" }

type Props = LayerProps<Form, FeedbackMessage>

/**
 * Names the title field, both where it is drawn and where focus is sent to it.
 */
const TITLE = "Feedback.title"
/**
 * Serves as the first model and again at each opening.
 */
const EMPTY: Form = { kind: "Bug", title: "", details: "", screenshot: true, diagnostics: true }

const TEXTS = {
  Bug: {
    title: "What went wrong?",
    details: "What did you do, and what did you expect to happen?",
    send: "Send Report",
  },
  Idea: {
    title: "What would you like Ferrune to do?",
    details: "What would it let you do? How do you do it today?",
    send: "Send Idea",
  },
}

/**
 * Gives `undefined` when there is no state, no overlay or another one, so callers can read its
 * fields with `?.`.
 */
const sheetOf = (state: BrowserState | null) => (state?.overlay?._tag === "Feedback" ? state.overlay : undefined)

/**
 * Comparing with `false` also rules out a missing sheet, where `sending` is `undefined`. A title
 * of spaces alone doesn't count, though a valid one is sent with its spaces.
 */
const canSend = ({ browser, title }: LayerModel<Form>): boolean =>
  sheetOf(browser)?.sending === false && title.trim() !== ""

const update = (model: LayerModel<Form>, message: FeedbackMessage): LayerNext<Form, FeedbackMessage> => {
  switch (message._tag) {
    case "PickedKind":
      // Picking a kind takes the focus away from the title, so it is put back for typing to go on.
      return [{ ...model, kind: message.kind }, [focusElement(TITLE)]]
    case "TypedTitle":
      return [{ ...model, title: message.value }]
    case "TypedDetails":
      return [{ ...model, details: message.value }]
    case "ToggledScreenshot":
      return [{ ...model, screenshot: !model.screenshot }]
    case "ToggledDiagnostics":
      return [{ ...model, diagnostics: !model.diagnostics }]
    case "PressedSend": {
      const { kind, title, details, screenshot, diagnostics } = model
      const report = { _tag: "SubmitFeedback", kind, title, details, screenshot, diagnostics } as const
      // The check is repeated here because the shortcut reaches this case even when the button is
      // disabled. The model isn't marked as sending: that comes back with the browser's state, and
      // until then `canSend` stays true.
      return [model, canSend(model) ? [sendCommand(report)] : []]
    }
    default:
      return message satisfies never
  }
}

/**
 * Tells before sending what the diagnostics cover, as in "Ferrune 1.0 · macOS · 2 extensions · OS
 * and Chromium versions". The system is named only when the window buttons are those of macOS.
 */
export const diagnosticsLine = (state: BrowserState): string =>
  [
    `Ferrune ${state.update.version}`,
    systemWindowButtons(state) ? "macOS" : "your system",
    countLabel(state.extensions.length, "extension", "extensions"),
    "OS and Chromium versions",
  ].join(" · ")

/**
 * A button in the role of a checkbox: `on` has to reach `aria-checked`, as a button has no checked
 * state of its own.
 */
const attachment = (on: boolean, press: () => void, text: ComponentChildren) => (
  // biome-ignore lint/a11y/useSemanticElements: an input can't hold the text that it is named by
  <button type="button" class="attachment" role="checkbox" aria-checked={on} onClick={press}>
    <span class="card-tick">{glyphIcon("check")}</span>
    <span>{text}</span>
  </button>
)

/**
 * The screenshot is offered only when there is an active tab to take it of, and a tab without a
 * title is called "this tab". The diagnostics row is there either way.
 */
const attachments = ({ model, shown, send }: Props) => {
  const tab = activeTab(shown)
  return (
    <div class="attachments">
      {tab === null
        ? null
        : attachment(
            model.screenshot,
            () => send({ _tag: "ToggledScreenshot" }),
            <>
              Attach a screenshot of <b>{tab.title || "this tab"}</b>
            </>,
          )}
      {attachment(model.diagnostics, () => send({ _tag: "ToggledDiagnostics" }), diagnosticsLine(shown))}
    </div>
  )
}

const footer = ({ model, shown, send }: Props) => {
  // Without a sheet both count as false, so the footer falls back to its usual hint.
  const { sending = false, failed = false } = sheetOf(shown) ?? {}
  // After a failure the button reads "Try Again" for either kind; while sending, "Sending…" takes
  // its place.
  const label = failed ? "Try Again" : TEXTS[model.kind].send
  return (
    <footer>
      {failed ? (
        <p role="alert" class="refusal">
          Couldn’t send. Check your connection and try again.
        </p>
      ) : (
        <p role="status" class="soft">
          {sending
            ? "Sending…"
            : `${systemWindowButtons(shown) ? "⌘" : "Ctrl+"}↩ to send · Filed privately for the Vesk team`}
        </p>
      )}
      <Button onClick={() => send({ _tag: "PressedEscape" })}>Cancel</Button>
      <Button primary disabled={!canSend(model)} onClick={() => send({ _tag: "PressedSend" })}>
        {sending ? "Sending…" : label}
      </Button>
    </footer>
  )
}

/**
 * Ctrl and Command both work on every system, though the footer names just one. An Enter that only
 * confirms text in an input method is skipped by `isComposing`, since it would send a half-written
 * report.
 */
const sends = onDocument(
  "keydown",
  (event): FeedbackMessage | undefined =>
    event.key === "Enter" && (event.ctrlKey || event.metaKey) && !event.isComposing
      ? { _tag: "PressedSend" }
      : undefined,
  { preventDefault: true },
)

/**
 * While a report is being sent, the kind is inert and the title and details are read-only, so the
 * text stays in view and can't drift from what was sent. Attachments are drawn for a bug only.
 */
const view = (props: Props) => {
  const { model, shown, open, send } = props
  const sending = sheetOf(shown)?.sending === true
  const texts = TEXTS[model.kind]
  return (
    <Dialog label="Send Feedback" class="feedback" leaving={!open}>
      <header aria-busy={sending}>
        <h2>Send Feedback</h2>
        <div inert={sending}>
          <SegmentedChoice<FeedbackKind, FeedbackMessage>
            label="Kind of feedback"
            options={[
              { value: "Bug", label: "Bug", glyph: "zap" },
              { value: "Idea", label: "Idea", glyph: "sparkle" },
            ]}
            current={model.kind}
            message={(kind) => ({ _tag: "PickedKind", kind })}
            send={send}
          />
        </div>
      </header>
      <TextField
        name={TITLE}
        label="Title"
        placeholder={texts.title}
        value={model.title}
        maxLength={MAX_FEEDBACK_TITLE}
        readOnly={sending}
        spellcheck
        typed={(value) => send({ _tag: "TypedTitle", value })}
      />
      <textarea
        {...named("Feedback.details")}
        class="input cut"
        rows={5}
        aria-label="Details"
        placeholder={texts.details}
        value={model.details}
        maxLength={MAX_FEEDBACK_DETAILS}
        readOnly={sending}
        spellcheck
        onInput={(event) => send({ _tag: "TypedDetails", value: event.currentTarget.value })}
      />
      {model.kind === "Bug" ? attachments(props) : null}
      {footer(props)}
    </Dialog>
  )
}

export const Feedback = defineLayer<Form, FeedbackMessage>({
  name: "Feedback",
  class: "feedback-layer",
  // `null` means there is nothing to show; an open sheet gives the same value whether it is idle,
  // sending or failed.
  shows: (state) => (sheetOf(state) === undefined ? null : "feedback"),
  exitMillis: 120,
  initial: EMPTY,
  // Empties the form at each opening, so that a report written earlier doesn't come back, and puts
  // the cursor in the title.
  opened: () => [EMPTY, [focusElement(TITLE)]],
  update,
  // Hands the layer the listener for the shortcut, which hears the key wherever in the document
  // the focus is.
  subscriptions: () => [sends],
  view,
})
