import { named } from "@ferrune/interface/runtime"

type SearchFieldProps = {
  /** The name by which commands find the field. */
  readonly name: string
  readonly label: string
  readonly placeholder: string
  readonly value: string
  readonly class?: string
  readonly maxLength?: number
  /** The ids of the list that it searches and of the row that Enter would choose. */
  readonly list: string
  readonly highlighted: string
  readonly typed: (value: string, inputType: string) => void
  /** Called for a key unless it belongs to text being composed; true when the field acted on it. */
  readonly pressed: (key: string, field: HTMLInputElement) => boolean
}

/** A field above a list; the focus stays in it while the arrow keys move through the list. */
export const SearchField = ({ name, label, list, highlighted, typed, pressed, ...rest }: SearchFieldProps) => (
  <input
    {...rest}
    {...named(name)}
    type="text"
    role="combobox"
    aria-label={label}
    aria-autocomplete="list"
    aria-expanded="true"
    aria-controls={list}
    aria-activedescendant={highlighted}
    autocomplete="off"
    spellcheck={false}
    onInput={(event) => typed(event.currentTarget.value, event.inputType)}
    onKeyDown={(event) => {
      // A key that is still held down from what came before must not choose.
      if (event.isComposing || (event.key === "Enter" && event.repeat)) return
      if (event.key === "Tab" && event.ctrlKey) return
      if (!pressed(event.key, event.currentTarget)) return
      event.preventDefault()
      event.stopPropagation()
    }}
  />
)
