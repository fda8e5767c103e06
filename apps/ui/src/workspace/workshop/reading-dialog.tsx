/*
 * Shows a page's text in a modal dialog whose letters can be made larger or smaller. The text
 * comes in as a prop and is cut into paragraphs at each view, so the model holds no more than the
 * font size. The close button, the modal mount and a refused answer from editing all send
 * AskedToClose, which reports Closed so that the parent can take the dialog away.
 */
import { Button, hostLabel } from "@ferrune/interface/kit"
import { component, type Next, WithMounts } from "@ferrune/interface/runtime"
import { ShowModal } from "../../app/show-modal.ts"
import { editing } from "../editing.ts"
import type { Place } from "../place.ts"

type Args = { readonly place: Place; readonly text: string }
type Model = { readonly size: number }
type Message = { readonly _tag: "Resized"; readonly by: number } | { readonly _tag: "AskedToClose" }

const SMALLEST = 15
const LARGEST = 32
const STEP = 2
const MOST_PARAGRAPHS = 2000

/**
 * Splits at runs of line breaks, so "a\r\n\r\nb" gives a and b. Lines of mere spaces survive the
 * split and are filtered out before the cut, so they don't use up the limit.
 */
const paragraphsOf = (text: string): ReadonlyArray<string> =>
  text
    .split(/[\r\n]+/)
    .filter((line) => line.trim() !== "")
    .slice(0, MOST_PARAGRAPHS)

export const update = (model: Model, message: Message): Next<Model, Message, "Closed"> => {
  switch (message._tag) {
    case "Resized":
      // Clamped at both ends: from 19, six steps up reach 31 and the seventh gives 32 rather than
      // 33. Going down from there gives 30, 28 and so on to 16, then 15.
      return [{ size: Math.min(LARGEST, Math.max(SMALLEST, model.size + message.by)) }]
    case "AskedToClose":
      return [model, [], "Closed"]
    default:
      return message satisfies never
  }
}

/** A page's text alone, as large as one likes. */
export const ReadingDialog = component<Args, Model, Message, "Closed">({
  name: "ReadingDialog",
  init: () => [{ size: 19 }],
  update,
  // A refused answer closes the dialog; other answers are turned into no message.
  subscriptions: (_, { place }) => [
    editing(place, (answer) => (answer === "refused" ? { _tag: "AskedToClose" } : undefined)),
  ],
  view: ({ size }, send, { place, text }) => (
    <WithMounts mounts={[ShowModal({}, () => send({ _tag: "AskedToClose" }))]}>
      <dialog class="reading whole-window float" aria-label="Lecture">
        <header>
          <strong>Lecture</strong>
          <Button onClick={() => send({ _tag: "Resized", by: -STEP })}>A−</Button>
          <Button onClick={() => send({ _tag: "Resized", by: STEP })}>A+</Button>
          <Button onClick={() => send({ _tag: "AskedToClose" })}>Fermer</Button>
        </header>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
        <article style={{ fontSize: `${size}px` }} tabIndex={0}>
          <h2>{hostLabel(place.url)}</h2>
          {paragraphsOf(text).map((paragraph, at) => (
            <p key={`${at}`}>{paragraph}</p>
          ))}
        </article>
      </dialog>
    </WithMounts>
  ),
})
