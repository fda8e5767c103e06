import { Button, glyphIcon } from "@ferrune/interface/kit"
import type { ComponentChildren } from "preact"
import type { MakerLink } from "./maker-links.ts"
import { openLink } from "./open-link.ts"
import type { Place } from "./place.ts"

/** What something came to, read out when it changes. */
export const note = (text: string) => (text === "" ? null : <p class="note">{text}</p>)

type LinkRowProps = {
  readonly title: string
  readonly detail?: string
  readonly icon?: ComponentChildren
  readonly click: () => void
}

/** A line of a list that leads somewhere. */
export const LinkRow = ({ title, detail = "", icon, click }: LinkRowProps) => (
  <button type="button" class="entry ink" onClick={click}>
    {icon}
    <span>
      {title}
      {detail === "" ? null : <small>{detail}</small>}
    </span>
  </button>
)

type LinkButtonProps = {
  readonly place: Pick<Place, "scope">
  readonly url: string
  readonly children: string
}

/** Opens one of the maker's pages, where this build knows its address. */
export const LinkButton = ({ place, url, children }: LinkButtonProps) =>
  url === "" ? null : <Button onClick={() => openLink(place, url)}>{children}</Button>

type ToggleProps = {
  readonly title: string
  readonly on: boolean
  readonly click: () => void
}

/** Something that is either chosen or not. */
export const Toggle = ({ title, on, click }: ToggleProps) => (
  <button type="button" class="entry ink" aria-pressed={on} onClick={click}>
    {glyphIcon(on ? "check" : "plus")}
    <span>{title}</span>
  </button>
)

export const appPicture = ({ icon, glyph }: MakerLink) =>
  glyph === undefined ? <img class="icon" src={`./ferrune/${icon}.svg`} alt="" draggable={false} /> : glyphIcon(glyph)

type PickerProps<Value extends string> = {
  readonly label: string
  readonly options: ReadonlyArray<{ readonly value: Value; readonly title: string }>
  readonly value: Value
  readonly chose: (value: Value) => void
}

/** An open list closes on Escape without preventing its default, and whatever it stands in would close with it. */
const keepEscape = (event: KeyboardEvent & { readonly currentTarget: Element }): void => {
  if (event.key === "Escape" && event.currentTarget.matches(":open")) event.stopPropagation()
}

export const Picker = <Value extends string>({ label, options, value, chose }: PickerProps<Value>) => (
  <select
    class="choice"
    aria-label={label}
    value={value}
    onKeyDown={keepEscape}
    onChange={(event) => chose(event.currentTarget.value as Value)}
  >
    {/* Without it a long title would push the arrow out of sight. */}
    <button type="button">
      <selectedcontent />
    </button>
    {options.map((option) => (
      <option key={option.value} value={option.value} selected={option.value === value}>
        {option.title}
      </option>
    ))}
  </select>
)

type LongFieldProps = {
  readonly label: string
  readonly value: string
  readonly rows: number
  readonly typed: (value: string) => void
  readonly maxLength?: number
  readonly placeholder?: string
  readonly readOnly?: boolean
  readonly name?: string
}

export const LongField = ({ label, typed, name, ...rest }: LongFieldProps) => (
  <textarea
    {...rest}
    data-name={name}
    class="input cut prose"
    aria-label={label}
    autocomplete="off"
    onInput={(event) => typed(event.currentTarget.value)}
  />
)

type BlockProps = {
  readonly title: ComponentChildren
  readonly open?: boolean
  readonly opened?: (open: boolean) => void
  readonly children: ComponentChildren
}

/** A part of a panel that can be folded away. */
export const Block = ({ title, open, opened, children }: BlockProps) => (
  <details open={open} onToggle={(event) => opened?.(event.currentTarget.open)}>
    <summary class="ink">
      {glyphIcon("chevron-right")}
      {title}
    </summary>
    {children}
  </details>
)
