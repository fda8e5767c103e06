/*
 * Draws the first step, with its greeting, the switch for sharing usage and a note on what is
 * shared. The switch shows `sharesUsage`, and flipping it only changes the model; the choice is
 * sent when the user goes on from this step.
 */
import { glyphIcon } from "@ferrune/interface/kit"
import { PRIVACY_URL } from "@ferrune/protocol"
import { ownEnter, StepFooter, StepHeading, type StepProps, stepNote } from "./pieces.tsx"
import { sharesUsage } from "./steps.ts"

/** Most builds have none. */
const hasPolicy = !URL.parse(PRIVACY_URL)?.hostname.endsWith(".invalid")

/**
 * Enter on the link is handled by `ownEnter`, so it shows the policy without also leaving the
 * step.
 */
const policyLink = ({ send }: StepProps) => {
  const show = () => send({ _tag: "ClickedPrivacyPolicy" })
  return (
    <button type="button" class="step-link" title={PRIVACY_URL} onClick={show} onKeyDown={ownEnter(show)}>
      What Ferrune shares
    </button>
  )
}

export const WelcomeStep = (props: StepProps) => {
  const { model, send, titleId } = props
  // Shared by click and Enter. `ownEnter` prevents the click that a button makes of Enter, so one
  // press flips the switch once, and it keeps the press from going on with the choice just
  // changed.
  const flip = () => send({ _tag: "ClickedShareUsage" })
  return (
    <>
      <StepHeading
        titleId={titleId}
        title="Welcome to Ferrune"
        detail="Your tabs down the side, your pages front and centre. A few things to set up first, and it only takes a minute."
      />
      <button
        type="button"
        class="usage-choice"
        role="switch"
        aria-checked={sharesUsage(model)}
        onClick={flip}
        onKeyDown={ownEnter(flip)}
      >
        {glyphIcon("sparkle")}
        <span class="card-text">
          <b>Share anonymous usage</b>
          <small>
            Which features you use, how many tabs and profiles you have, your system's version and chip, and errors with
            paths and addresses taken out. Under a random id, with no account.
          </small>
        </span>
        <span class="switch" aria-hidden="true" />
      </button>
      {stepNote(
        "lock",
        <>
          Never the pages you visit, their addresses or titles, or anything you type. Your profiles stay on this
          computer. Off, Ferrune only counts itself as open once a day, under a new random id. Change it any time in
          Settings ▸ Privacy. {hasPolicy && policyLink(props)}
        </>,
      )}
      <StepFooter model={model} send={send} />
    </>
  )
}
