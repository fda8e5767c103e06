/*
 * Asks whether a site may use what it requests, on a card that hangs from the address. Its buttons
 * do nothing until a wait for this very request has ended; dismissing works from the start.
 * Opening starts the wait, and its end puts the request's id into `armed`, which both the view and
 * the update compare with the request at hand. Moving the pointer brings the keyboard to the card,
 * since the page may still be holding it.
 */
import { Button, glyphIcon, promptHost } from "@ferrune/interface/kit"
import { command, focusElement, named, onDocument } from "@ferrune/interface/runtime"
import {
  type BrowserState,
  type PermissionPrompt as PermissionRequest,
  type PromptAnswer,
  type PromptId,
  permissionRequestText,
} from "@ferrune/protocol"
import { sendCommand, wait } from "../../bridge/index.ts"
import { defineLayer, type LayerProps } from "../layer/index.ts"
import { PERMISSION_GLYPHS } from "../permission-glyphs.ts"
import { addressAnchor, anchorVariables } from "./address-anchor.ts"

// A page that makes the prompt appear under a click must not get that click for an answer.
const PROMPT_ARMING_MS = 500
/**
 * How long loosenKeyboard gives the focus to arrive before it steps in.
 */
const KEYBOARD_COMES_WITHIN_MS = 100
/**
 * The card is given this name and focusElement looks for it, so both must use the same one.
 */
const CARD = "PermissionPrompt.card"

type Own = {
  /** The request whose buttons answer. */
  readonly armed: PromptId | null
}

type PermissionPromptMessage =
  | { readonly _tag: "ClickedAllow" }
  | { readonly _tag: "ClickedAllowOnce" }
  | { readonly _tag: "ClickedBlock" }
  | { readonly _tag: "CompletedWaitBeforeArming"; readonly id: PromptId }
  | { readonly _tag: "MovedPointer" }
  | { readonly _tag: "Pressed" }

/**
 * Turns the tag of a clicked button into the answer that is sent. The keys must be the tags that
 * the update leaves to its default case.
 */
const ANSWERS = { ClickedAllow: "Allow", ClickedAllowOnce: "AllowOnce", ClickedBlock: "Block" } as const

/**
 * The overlay and the prompt are separate parts of the state, and without the overlay a prompt
 * counts as none.
 */
const requestIn = (state: BrowserState): PermissionRequest | null =>
  state.overlay?._tag === "PermissionPrompt" ? state.prompt : null

const WaitBeforeArming = wait("prompt/WaitBeforeArming")
/**
 * The id travels with the wait, so that an end that comes late can be told from that of the
 * current request.
 */
const armLater = (id: PromptId) =>
  WaitBeforeArming({ millis: PROMPT_ARMING_MS }, () => ({ _tag: "CompletedWaitBeforeArming", id }) as const)

/**
 * Listens on the whole document, so presses beside the buttons count as well.
 */
const presses = (["pointerdown", "keydown"] as const).map((type) =>
  onDocument(type, (): PermissionPromptMessage => ({ _tag: "Pressed" })),
)

/**
 * Both are needed: a document can have an active element inside the card while the keyboard is in
 * another document.
 */
const hasKeyboard = (): boolean => document.hasFocus() && document.activeElement?.closest(".prompt") != null

// Chromium also tells of a resting pointer when something new comes to lie under it.
const pointerMoves = onDocument("pointermove", ({ movementX, movementY }): PermissionPromptMessage | undefined =>
  (movementX === 0 && movementY === 0) || hasKeyboard() ? undefined : { _tag: "MovedPointer" },
)

/**
 * A page that leaves the full screen gets the keyboard back without a word. Chromium still takes it to be here then, and moves it
 * nowhere until that page has lost it once.
 */
const loosenKeyboard = command("prompt/LoosenKeyboard", {
  run: async () => {
    // The focus command runs alongside this one, so its outcome is only known after a moment.
    await new Promise((resolve) => setTimeout(resolve, KEYBOARD_COMES_WITHIN_MS))
    // A card that is fading out is inert and doesn't count as open.
    const isOpen = document.querySelector(".prompt:not([inert])") !== null
    // Looks in the parent document, because the view that holds the keyboard is an element there
    // and not in this one.
    const holder = parent.document.activeElement as HTMLElement | null
    // A dialog keeps it.
    if (isOpen && !hasKeyboard() && holder?.matches(".view")) holder.blur()
  },
})

const answerWith = ({ id }: PermissionRequest, answer: PromptAnswer) =>
  sendCommand({ _tag: "AnswerPermissionPrompt", id, answer })

type Props = LayerProps<Own, PermissionPromptMessage>

const question = ({ origin, permissions, link, embedder }: PermissionRequest) => (
  <p>
    <b>{promptHost(origin)}</b> wants to {permissionRequestText(permissions, link)}
    {embedder === null ? null : <small class="soft">In a frame on {promptHost(embedder)}</small>}
  </p>
)

const card = (request: PermissionRequest, { model, open, send }: Props) => {
  // Compares ids instead of asking whether anything is armed: a card armed for request 1 is
  // disabled again as soon as it shows request 2.
  const disabled = model.armed !== request.id
  return (
    <div
      class="float hanging prompt"
      role="alertdialog"
      aria-label="Permission Request"
      tabIndex={-1}
      inert={!open}
      {...named(CARD)}
    >
      <div class="asks">
        {request.permissions.map((permission) => (
          <span key={permission}>{glyphIcon(PERMISSION_GLYPHS[permission])}</span>
        ))}
      </div>
      {question(request)}
      <div class="answers">
        <Button disabled={disabled} onClick={() => send({ _tag: "ClickedBlock" })}>
          Block
        </Button>
        <Button disabled={disabled} onClick={() => send({ _tag: "ClickedAllowOnce" })}>
          Allow Once
        </Button>
        <Button primary disabled={disabled} onClick={() => send({ _tag: "ClickedAllow" })}>
          Allow
        </Button>
      </div>
    </div>
  )
}

export const PermissionPrompt = defineLayer<Own, PermissionPromptMessage>({
  name: "PermissionPrompt",
  // The id is the key, so a request that follows another counts as newly opened.
  shows: (state) => requestIn(state)?.id ?? null,
  exitMillis: 150,
  initial: { armed: null },
  opened: (state) => {
    const request = requestIn(state)
    // Nothing is armed at the start, not even when the request before was.
    return [{ armed: null }, request === null ? [] : [armLater(request.id)]]
  },
  // Closing a request means answering it with "Dismiss". It doesn't look at `armed`, as dismissing
  // grants nothing. The plain close is left for when the request has already gone.
  askToClose: (shown) => {
    const request = requestIn(shown)
    return request === null ? sendCommand({ _tag: "CloseOverlay" }) : answerWith(request, "Dismiss")
  },
  update: (model, message) => {
    const request = model.browser && requestIn(model.browser)
    // Covers both a missing browser state and a request that has gone, so the cases below can rely
    // on one.
    if (request === null) return [model]
    switch (message._tag) {
      case "CompletedWaitBeforeArming":
        // If the wait for request 1 ends while request 2 is shown, the ids differ and the buttons
        // stay disabled.
        return [message.id === request.id ? { ...model, armed: request.id } : model]
      case "Pressed":
        // A press before the buttons are armed asks for the wait again. Afterwards a press must
        // not do so, since it may be the click that answers.
        return [model, model.armed === request.id ? [] : [armLater(request.id)]]
      // While a page has the keyboard, it can open a list over the prompt.
      case "MovedPointer":
        // Focus is asked for first; loosenKeyboard then checks whether it came and does nothing if
        // it did.
        return [model, [focusElement(CARD), loosenKeyboard({})]]
      default:
        // What is left are the three buttons. The check is made here too, so an answer doesn't
        // depend on the disabled buttons alone.
        return [model, model.armed === request.id ? [answerWith(request, ANSWERS[message._tag])] : []]
    }
  },
  subscriptions: () => [pointerMoves, ...presses],
  style: (shown) => anchorVariables(addressAnchor(shown)),
  view: (props) => {
    const request = requestIn(props.shown)
    // The card is still drawn while it fades, from the state in `shown`, and this covers a state
    // without a request.
    if (request === null) return null
    return (
      <>
        {addressAnchor(props.shown).detached ? null : <div class="arrow" />}
        {card(request, props)}
      </>
    )
  },
})
