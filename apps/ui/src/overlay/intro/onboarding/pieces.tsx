import { Button, type Glyph, glyphIcon } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import type { BrowserState } from "@ferrune/protocol"
import type { ComponentChildren } from "preact"
import { type Model, primaryAction } from "./steps.ts"
import type { Message } from "./update.ts"

/** What the view of each step gets. */
export type StepProps = {
  readonly model: Model
  readonly shown: BrowserState
  readonly send: Send<Message>
  /** By which its group is labelled; a rehearsal has none, since names must be unique. */
  readonly titleId: string | undefined
}

type HeadingProps = Pick<StepProps, "titleId"> & { readonly title: string; readonly detail: ComponentChildren }

export const StepHeading = ({ titleId, title, detail }: HeadingProps) => (
  <>
    <h2 id={titleId}>{title}</h2>
    <p class="step-detail">{detail}</p>
  </>
)

export const stepNote = (glyph: Glyph, children: ComponentChildren) => (
  <p class="step-note">
    {glyphIcon(glyph)}
    <span>{children}</span>
  </p>
)

/** For a button that keeps Enter to itself, so that the step's strong one doesn't run as well. */
export const ownEnter = (act: () => void) => (event: KeyboardEvent) => {
  if (event.key !== "Enter" || event.repeat) return
  event.preventDefault()
  act()
}

type FooterProps = Pick<StepProps, "model" | "send"> & { readonly note?: string; readonly skippable?: boolean }

export const StepFooter = ({ model, send, note, skippable = false }: FooterProps) => {
  const { kind, label } = primaryAction(model)
  const skip = () => send({ _tag: "ClickedNotNow" })
  return (
    <footer>
      {note === undefined ? null : <p class="step-detail">{note}</p>}
      <div class="step-buttons">
        {skippable ? (
          <Button onClick={skip} onKeyDown={ownEnter(skip)}>
            Not Now
          </Button>
        ) : null}
        <Button primary aria-disabled={kind === "Wait"} onClick={() => send({ _tag: "RequestedPrimaryAction" })}>
          {label}
          <span class="key" aria-hidden="true">
            ↵
          </span>
        </Button>
      </div>
    </footer>
  )
}
