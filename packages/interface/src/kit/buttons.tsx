import type { ComponentChildren, JSX } from "preact"
import type { Glyph } from "./glyphs.ts"
import { glyphIcon } from "./icons.tsx"

type ButtonAttributes = Omit<JSX.IntrinsicElements["button"], "class" | "icon" | "type" | "label">

const classes = (...names: ReadonlyArray<string | false | undefined>): string => names.filter(Boolean).join(" ")

type ButtonProps = ButtonAttributes & {
  readonly primary?: boolean
  readonly class?: string
  readonly children: ComponentChildren
}

/** A button with its name on it. One in each dialog is `primary`. */
export const Button = ({ primary = false, class: own, children, ...attributes }: ButtonProps) => (
  <button {...attributes} type="button" class={classes("button", primary && "primary", own)}>
    {children}
  </button>
)

type IconButtonProps = ButtonAttributes & {
  readonly icon: Glyph
  /** Read out, and shown as the tooltip unless `title` says more. */
  readonly label: string
  readonly small?: boolean
  readonly class?: string
  readonly children?: ComponentChildren
}

/** A button that is only a glyph; children lie above it. */
export const IconButton = ({ icon, label, small = false, class: own, children, ...attributes }: IconButtonProps) => (
  <button
    title={label}
    {...attributes}
    type="button"
    class={classes("icon-button", "ink", small && "small", own)}
    aria-label={label}
  >
    {glyphIcon(icon)}
    {children}
  </button>
)

/** Closes a sheet. */
export const sheetCloseButton = (close: () => void) => (
  <IconButton icon="close" label="Close" title="Close (Esc)" onClick={close} />
)

type SwitchProps = {
  readonly label: string
  readonly on: boolean
  readonly disabled?: boolean
  readonly change: () => void
}

export const Switch = ({ label, on, disabled = false, change }: SwitchProps) => (
  <button
    type="button"
    class="switch"
    role="switch"
    aria-checked={on}
    aria-label={label}
    disabled={disabled}
    onClick={change}
  />
)

/** Eight sparks for a button that has done its work; give it a new key to let them fly again. */
export const sparkBurst = () => (
  <span class="spark" aria-hidden="true">
    {Array.from({ length: 8 }, (_, ray) => (
      <span key={ray} class="spark-ray" />
    ))}
  </span>
)
