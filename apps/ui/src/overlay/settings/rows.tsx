/*
 * Lays out the cards, labelled rows and action buttons from which the settings sections are built.
 * The browser state comes in as shown and a press goes out through send as a message, so nothing
 * here keeps state of its own.
 */
import { Button } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import { type ActionId, actionAvailable, actionOf, actionTitle, type BrowserState } from "@ferrune/protocol"
import type { ComponentChildren } from "preact"
import type { Own, SettingsMessage } from "./message.ts"

/** What every section gets. */
export type SectionProps = {
  readonly shown: BrowserState
  readonly own: Own
  readonly send: Send<SettingsMessage>
}

type GroupProps = { readonly title?: string; readonly children: ComponentChildren }

export const SettingsGroup = ({ title, children }: GroupProps) => (
  <>
    {title === undefined ? null : <h3>{title}</h3>}
    <div class="settings-card">{children}</div>
  </>
)

type RowProps = { readonly label: string; readonly detail?: string; readonly children: ComponentChildren }

export const SettingsRow = ({ label, detail, children }: RowProps) => (
  <div class="setting">
    <div>
      {label}
      {detail === undefined ? null : <small>{detail}</small>}
    </div>
    <div class="control">{children}</div>
  </div>
)

type ActionButtonProps = Pick<SectionProps, "shown" | "send"> & {
  readonly id: ActionId
  readonly label?: string
  readonly primary?: boolean
}

/**
 * The state decides both whether the button can be pressed and, unless a label is given, its text.
 * A press only sends the id; update turns it into sendAction.
 */
export const ActionButton = ({ id, label, primary = false, shown, send }: ActionButtonProps) => (
  <Button primary={primary} disabled={!actionAvailable(id, shown)} onClick={() => send({ _tag: "ClickedAction", id })}>
    {label ?? actionTitle(actionOf(id), shown)}
  </Button>
)
