/*
 * Builds the form component that the calculators share, and the pieces they are drawn with: card,
 * text field, picker, list of figures and waiting line. The state is the input alone: the view
 * hands a partial input to its change function, update merges it into the state, and results are
 * worked out from there. The pieces keep no state of their own; they show the value they are given
 * and report edits through callbacks.
 */
import { component, type Send } from "@ferrune/interface/runtime"
import type { ComponentChildren } from "preact"
import { PageIcon, type PageIconName } from "../page/icons.tsx"

/** A form whose result follows from what stands in it. Each message names the fields that changed. */
export const calculator = <Input extends object>(
  name: string,
  initial: Input,
  view: (input: Input, change: Send<Partial<Input>>) => ComponentChildren,
) =>
  component<{}, Input, Partial<Input>>({
    name,
    init: () => [initial],
    // The merge goes one level deep. A nested object in the message replaces the old one whole, so
    // its sender must spread the parts it wants to keep.
    update: (input, changed) => [{ ...input, ...changed }],
    view,
  })

type CardProps = {
  readonly icon?: PageIconName
  readonly title: string
  readonly class?: string
  readonly children: ComponentChildren
}

/**
 * The prop is renamed to own because class is a reserved word and can't name a variable.
 */
export const Card = ({ icon, title, class: own = "", children }: CardProps) => (
  <section class={`card ${own}`}>
    <h2>
      {icon === undefined ? null : <PageIcon name={icon} />}
      {title}
    </h2>
    {children}
  </section>
)

type NumberFieldProps = {
  readonly id: string
  readonly label: string
  readonly value: string
  /**
   * Gets the raw text at each input event; reading a number from it is left to the calculations.
   */
  readonly typed: (value: string) => void
  readonly placeholder?: string
  readonly sign?: string
  readonly hint?: string
}

/** Takes any text, so that a comma can be typed, and asks a touch screen for its number keys. */
export const NumberField = ({ id, label, value, typed, placeholder, sign, hint }: NumberFieldProps) => (
  <div class="field">
    <label for={id}>{label}</label>
    <span class="cut">
      <input
        id={id}
        type="text"
        inputmode="decimal"
        autocomplete="off"
        placeholder={placeholder}
        value={value}
        onInput={({ currentTarget }) => typed(currentTarget.value)}
      />
      {sign === undefined ? null : <span aria-hidden="true">{sign}</span>}
    </span>
    {hint === undefined ? null : <small class="soft">{hint}</small>}
  </div>
)

type PickerProps = {
  readonly id: string
  readonly label: string
  readonly value: string
  /**
   * The value doubles as the element key, so it must be unique within the list.
   */
  readonly options: ReadonlyArray<readonly [value: string, text: string]>
  readonly chosen: (value: string) => void
}

export const Picker = ({ id, label, value, options, chosen }: PickerProps) => (
  <div class="field">
    <label for={id}>{label}</label>
    <select id={id} class="cut" value={value} onInput={({ currentTarget }) => chosen(currentTarget.value)}>
      {options.map(([option, text]) => (
        <option key={option} value={option}>
          {text}
        </option>
      ))}
    </select>
  </div>
)

/**
 * The value comes already formatted. The id is both list key and DOM id, so it must be unique on
 * the page.
 */
type Figure = { readonly id: string; readonly name: string; readonly value: string; readonly main?: boolean }

export const Figures = ({ figures }: { readonly figures: ReadonlyArray<Figure> }) => (
  <dl class="figures">
    {figures.map(({ id, name, value, main = false }) => (
      <div key={id} class={main ? "main" : ""}>
        <dt class="soft">{name}</dt>
        <dd id={id}>{value}</dd>
      </div>
    ))}
  </dl>
)

/** Stands where the result will be. */
export const Waiting = ({ id, children }: { readonly id: string; readonly children: ComponentChildren }) => (
  <p id={id} class="waiting soft">
    {children}
  </p>
)
