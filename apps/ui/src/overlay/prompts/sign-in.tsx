/*
 * Asks for a name and a password when a site or a proxy wants a sign-in, on a card that hangs from
 * the address. The typed text lives in the layer's model, and goes out in one command together
 * with the id of the question. Enter in either field and the Sign In button do the same, while
 * closing the card sends an answer without credentials. The text is cleared when a question opens
 * and again when it goes.
 */
import { Button, Dialog, TextField } from "@ferrune/interface/kit"
import { focusElement } from "@ferrune/interface/runtime"
import type { BrowserState, Credentials, SignInPrompt } from "@ferrune/protocol"
import { sendCloseOverlay, sendCommand } from "../../bridge/index.ts"
import { defineLayer, type LayerProps } from "../layer/index.ts"
import { addressAnchor, anchorVariables } from "./address-anchor.ts"

type SignInMessage =
  | { readonly _tag: "TypedUsername"; readonly value: string }
  | { readonly _tag: "TypedPassword"; readonly value: string }
  | { readonly _tag: "PressedEnter" }
  | { readonly _tag: "ClickedSignIn" }

/**
 * The one empty value for the start, for opening and for what is remembered afterwards, so all
 * three clear the same two fields.
 */
const untyped: Credentials = { username: "", password: "" }

const askedIn = (state: BrowserState): SignInPrompt | null => (state.overlay?._tag === "SignIn" ? state.signIn : null)

/**
 * Null credentials turn the question down. That differs from two empty strings, which are sent as
 * credentials when nothing was typed.
 */
const answerWith = ({ id }: SignInPrompt, credentials: Credentials | null) =>
  sendCommand({ _tag: "AnswerSignIn", id, credentials })

type Props = LayerProps<Credentials, SignInMessage>

const fields = ({ model, send }: Props) => {
  // Shared by both fields, so Enter sends from the name as well, even with the password still
  // empty.
  const pressed = (key: string) => {
    if (key !== "Enter") return false
    send({ _tag: "PressedEnter" })
    return true
  }
  return (
    <div class="fields">
      <TextField
        name="SignIn.username"
        label="Username"
        placeholder="Username"
        autocomplete="username"
        autocapitalize="none"
        value={model.username}
        typed={(value) => send({ _tag: "TypedUsername", value })}
        pressed={pressed}
      />
      <TextField
        secret
        label="Password"
        placeholder="Password"
        autocomplete="current-password"
        value={model.password}
        typed={(value) => send({ _tag: "TypedPassword", value })}
        pressed={pressed}
      />
    </div>
  )
}

/**
 * The realm is the site's own text, so it is set in quotes and apart from the question, and left
 * out when empty.
 */
const card = ({ host, realm, proxy }: SignInPrompt, props: Props) => (
  <Dialog label="Sign In" class="hanging prompt" leaving={!props.open}>
    <p>
      {proxy ? "The proxy " : null}
      <b>{host}</b> asks you to sign in
      {realm === "" ? null : <small class="soft">“{realm}”</small>}
    </p>
    {fields(props)}
    <div class="answers">
      <Button onClick={() => props.send({ _tag: "ClickedClose" })}>Cancel</Button>
      <Button primary onClick={() => props.send({ _tag: "ClickedSignIn" })}>
        Sign In
      </Button>
    </div>
  </Dialog>
)

export const SignIn = defineLayer<Credentials, SignInMessage>({
  name: "SignIn",
  // A second question has another id and counts as newly opened, even if it comes from the same
  // host.
  shows: (state) => askedIn(state)?.id ?? null,
  exitMillis: 150,
  initial: untyped,
  // Starts empty, so that nothing typed for one question shows up in the next, and puts the
  // keyboard in the first field.
  opened: () => [untyped, [focusElement("SignIn.username")]],
  // What was typed doesn't outlive the question, not even while the card fades.
  remembers: () => untyped,
  // Cancel and a press outside end here. As long as there is a question it gets its answer; the
  // overlay is merely closed when there is none.
  askToClose: (shown) => {
    const asked = askedIn(shown)
    return asked === null ? sendCloseOverlay : answerWith(asked, null)
  },
  update: (model, message) => {
    switch (message._tag) {
      case "TypedUsername":
        // Kept exactly as typed, without trimming, as spaces can be part of a name or password.
        return [{ ...model, username: message.value }]
      case "TypedPassword":
        return [{ ...model, password: message.value }]
      case "PressedEnter":
      case "ClickedSignIn": {
        // Null without a browser state or without a question. Nothing is sent then, as there is no
        // id to answer.
        const asked = model.browser && askedIn(model.browser)
        const { username, password } = model
        // The model keeps the text after sending. It is cleared once the question goes, not by the
        // answer itself.
        return [model, asked === null ? [] : [answerWith(asked, { username, password })]]
      }
      default:
        return message satisfies never
    }
  },
  style: (shown) => anchorVariables(addressAnchor(shown)),
  view: (props) => {
    const asked = askedIn(props.shown)
    // Without a question in the shown state there is neither card nor arrow. The arrow is also
    // left out when the address is out of sight.
    if (asked === null) return null
    return (
      <>
        {addressAnchor(props.shown).detached ? null : <div class="arrow" />}
        {card(asked, props)}
      </>
    )
  },
})
