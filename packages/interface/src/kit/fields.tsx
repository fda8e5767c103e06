import { named } from "../runtime/index.ts"

const KEYBOARD_SETTLES_MS = 100

/** Whether the window has given the keyboard to something beside this document. */
const isElsewhere = () =>
  window.frameElement === null ? !document.hasFocus() : parent.document.activeElement !== window.frameElement

/** A page that was shown just before the field can take the keyboard late, without being given it. */
const whenLeft = (left: () => void) => (event: FocusEvent & { readonly currentTarget: HTMLInputElement }) => {
  const field = event.currentTarget
  const isLeft = () => (document.hasFocus() ? document.activeElement !== field : isElsewhere())
  if (event.relatedTarget !== null) left()
  else setTimeout(() => (!field.isConnected || isLeft()) && left(), KEYBOARD_SETTLES_MS)
}

type TypedEvent = { readonly currentTarget: HTMLInputElement }

type TextFieldProps = {
  readonly label: string
  readonly value: string
  readonly typed: (value: string) => void
  /** Called for a key unless it belongs to text being composed; true when the field acted on it. */
  readonly pressed?: (key: string, shift: boolean) => boolean
  readonly left?: () => void
  readonly autocomplete?: "username" | "current-password"
  readonly autocapitalize?: "none"
  readonly secret?: boolean
  readonly placeholder?: string
  readonly maxLength?: number
  readonly inputMode?: "decimal"
  readonly disabled?: boolean
  readonly readOnly?: boolean
  readonly spellcheck?: boolean
  readonly class?: string
  /** The name by which commands find the field. */
  readonly name?: string
}

/** One line of text. A key that it acts on reaches nothing around it, so one Escape takes one step. */
export const TextField = ({ label, typed, pressed, left, secret, class: own, name, ...rest }: TextFieldProps) => {
  const attributes = {
    autocomplete: "off",
    spellcheck: false,
    ...rest,
    ...(name === undefined ? {} : named(name)),
    class: own ?? "input cut",
    "aria-label": label,
    onInput: (event: TypedEvent) => typed(event.currentTarget.value),
    onBlur: left && whenLeft(left),
    onKeyDown: (event: KeyboardEvent) => {
      if (event.isComposing || pressed?.(event.key, event.shiftKey) !== true) return
      event.preventDefault()
      event.stopPropagation()
    },
  }
  return secret === true ? <input {...attributes} type="password" /> : <input {...attributes} type="text" />
}

type TextAreaProps = {
  readonly label: string
  readonly value: string
  readonly typed: (value: string) => void
  readonly placeholder?: string
  readonly rows?: number
}

/** Several lines of code. */
export const TextArea = ({ label, typed, ...rest }: TextAreaProps) => (
  <textarea
    {...rest}
    class="input cut code"
    autocomplete="off"
    spellcheck={false}
    aria-label={label}
    onInput={(event) => typed(event.currentTarget.value)}
  />
)

type SliderProps = {
  readonly label: string
  /** Between `least` and 1. */
  readonly value: number
  readonly text: string
  readonly moved: (value: number) => void
  readonly least?: number
  readonly step?: number
  readonly disabled?: boolean
}

export const Slider = ({ label, value, text, moved, least = 0, step = 0.01, disabled = false }: SliderProps) => (
  <input
    type="range"
    class="slider"
    style={{ "--at": `${((value - least) / (1 - least)) * 100}%` }}
    min={least}
    max="1"
    step={step}
    value={value}
    disabled={disabled}
    aria-label={label}
    aria-valuetext={text}
    onInput={(event) => moved(event.currentTarget.valueAsNumber)}
  />
)
