import type { ComponentChildren } from "preact"
import { mount, type Send, WithMounts } from "../runtime/index.ts"
import type { Glyph } from "./glyphs.ts"
import { glyphIcon } from "./icons.tsx"

const STEPS: Readonly<Partial<Record<string, number>>> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }

/** The value that an arrow key leads to, round the end and back; nothing for other keys. */
export const radioStep = <Value,>(values: ReadonlyArray<Value>, current: Value, key: string): Value | undefined => {
  const step = STEPS[key]
  if (step === undefined) return undefined
  return values[(values.indexOf(current) + step + values.length) % values.length]
}

/**
 * Lets the focus go along with a choice made by arrow keys. A choice made with the pointer never takes it out of a
 * text field, since that is no neighbour.
 */
export const FollowSelection = mount("kit/FollowSelection", (element, _: { readonly selected: boolean }) => ({
  follow: ({ selected }) => {
    const focused = document.activeElement
    if (selected && focused !== element && focused?.parentElement === element.parentElement) element.focus()
  },
  end: () => {},
}))

type RadioOptionProps<Value, Message> = {
  readonly values: ReadonlyArray<Value>
  readonly value: Value
  readonly selected: Value
  readonly message: (value: Value) => Message
  readonly send: Send<Message>
  readonly label?: string
  readonly class?: string
  readonly children: ComponentChildren
}

/** One button of a radio group; the group itself needs the role `radiogroup` and a label. */
export const RadioOption = <Value, Message>(props: RadioOptionProps<Value, Message>) => {
  const { values, value, selected, message, send } = props
  const chosen = value === selected
  const pressed = (event: KeyboardEvent) => {
    const next = radioStep(values, selected, event.key)
    if (next === undefined) return
    event.preventDefault()
    send(message(next))
  }
  return (
    <WithMounts mounts={[FollowSelection({ selected: chosen })]}>
      {/* biome-ignore lint/a11y/useSemanticElements: an input can't hold the drawings that some choices show */}
      <button
        type="button"
        role="radio"
        class={props.class}
        aria-checked={chosen}
        aria-label={props.label}
        title={props.label}
        tabIndex={chosen ? 0 : -1}
        onClick={() => send(message(value))}
        onKeyDown={pressed}
      >
        {props.children}
      </button>
    </WithMounts>
  )
}

export type Choice<Value> = { readonly value: Value; readonly label: string; readonly glyph?: Glyph }

type SegmentedChoiceProps<Value, Message> = {
  readonly label: string
  readonly options: ReadonlyArray<Choice<Value>>
  readonly current: Value
  readonly message: (value: Value) => Message
  readonly send: Send<Message>
  readonly preview?: (value: Value) => ComponentChildren
}

/** A few choices side by side, one of them laid on. */
export const SegmentedChoice = <Value extends string, Message>(props: SegmentedChoiceProps<Value, Message>) => {
  const { label, options, current, message, send, preview } = props
  const values = options.map(({ value }) => value)
  return (
    <div class="segmented" role="radiogroup" aria-label={label}>
      {options.map((option) => (
        <RadioOption
          key={option.value}
          values={values}
          value={option.value}
          selected={current}
          message={message}
          send={send}
        >
          {preview?.(option.value)}
          {option.glyph === undefined ? null : glyphIcon(option.glyph)}
          {option.label}
        </RadioOption>
      ))}
    </div>
  )
}
