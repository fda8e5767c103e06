/*
 * Draws the buttons for sharing, copying the link, taking a screenshot and opening the developer
 * tools. Feedback handed in from the model changes the button whose work it tells of, and its text
 * also goes into an output element, which screen readers announce. When the feedback is null
 * again, the buttons return to their usual look.
 */
import { type Glyph, IconButton, sparkBurst } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import { captureLabel } from "./labels.ts"
import type { SiteControlsMessage, SiteFeedback } from "./message.ts"

/**
 * Text and success are separate because a failure has words to show too, but no check mark.
 */
type Told = { readonly text: string; readonly done: boolean }

const toldOf = (feedback: SiteFeedback): Told => {
  if (feedback._tag === "CopiedLink") return { text: "Copied", done: true }
  const { capture } = feedback
  // One success is enough: a picture saved but not copied counts as done. If both failed, the text
  // is still told while the camera icon stays.
  return { text: captureLabel(capture), done: capture.copied || capture.saved }
}

type QuickActionsProps = {
  readonly feedback: SiteFeedback | null
  readonly send: Send<SiteControlsMessage>
}

export const QuickActions = ({ feedback, send }: QuickActionsProps) => {
  const told = feedback && toldOf(feedback)
  const working = (work: SiteFeedback["_tag"], icon: Glyph, label: string, message: SiteControlsMessage) => {
    // The tag must match as well, or a copied link would put a check mark on the screenshot button
    // too.
    const done = told?.done === true && feedback?._tag === work
    return (
      <IconButton icon={done ? "check" : icon} label={done ? told.text : label} onClick={() => send(message)}>
        {done ? sparkBurst() : null}
      </IconButton>
    )
  }
  // The output element is drawn even without feedback, so it is already in the page when its text
  // changes.
  return (
    <div class="actions">
      <IconButton
        icon="share"
        label="Share…"
        onClick={({ clientX, clientY }) => send({ _tag: "ClickedShare", x: clientX, y: clientY })}
      />
      {working("CopiedLink", "link", "Copy Link", { _tag: "ClickedCopyLink" })}
      {working("TookScreenshot", "camera", "Screenshot", { _tag: "ClickedScreenshot" })}
      <IconButton icon="code" label="Developer Tools" onClick={() => send({ _tag: "ClickedDeveloperTools" })} />
      <output class="told">{told?.text}</output>
    </div>
  )
}
