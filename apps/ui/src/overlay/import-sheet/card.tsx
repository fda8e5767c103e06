/*
 * Draws the cards on which parts of an import are picked, and the strip of small icons that a card
 * can carry. Nothing here keeps state: whether a card is picked comes in as a prop, and a press
 * goes out through a callback. The contents are separate from the button around them, so they can
 * also stand in a different control.
 */
import { Favicon, glyphIcon, hostLabel } from "@ferrune/interface/kit"
import type { ComponentChildren } from "preact"
import { formatCount } from "../counts.ts"

/** The first letter or digit, of whatever script. */
export const initialOf = (text: string): string | undefined => /[\p{L}\p{N}]/u.exec(text)?.[0].toUpperCase()

export type Tile = {
  readonly id: string
  readonly title: string
  readonly url: string
  readonly favicon: string | null
}

/**
 * The title comes first, then the host, then a dot. A title such as "★ 7 days" gives "7", while
 * one made only of symbols falls through to the host's label.
 */
const tileInitial = ({ title, url }: Tile) => initialOf(title) ?? initialOf(hostLabel(url)) ?? "·"

/** The icons of what a card brings; the last tile counts those that have no room. */
export const tileStrip = (items: ReadonlyArray<Tile>, max: number) => {
  // The count takes up one of the places. With a `max` of 5, five items are all shown, but twelve
  // show four icons and a count for the other eight.
  const shown = items.length > max ? items.slice(0, max - 1) : items
  return (
    <span class="import-tiles" aria-hidden="true">
      {shown.map((item) => (
        <Favicon key={item.id} address={item.favicon} initial={tileInitial(item)} />
      ))}
      {shown.length < items.length ? <span class="more">+{formatCount(items.length - shown.length)}</span> : null}
    </span>
  )
}

export type Colours = { readonly from: string; readonly to: string; readonly ink: string }

/**
 * These are also values that `aria-pressed` accepts, so the card hands them on unchanged.
 */
export type Picked = boolean | "mixed"

type ContentsProps = {
  readonly colours: Colours
  readonly swatch: ComponentChildren
  readonly title: string
  readonly meta: string
  readonly partly?: boolean
  readonly children?: ComponentChildren
}

/**
 * The tick is in the markup whether or not the card is picked. `partly` only swaps its check for a
 * minus.
 */
export const CardContents = ({ colours, swatch, title, meta, partly = false, children }: ContentsProps) => (
  <>
    <span
      class="card-swatch"
      style={{ "--card-from": colours.from, "--card-to": colours.to, "--card-ink": colours.ink }}
    >
      {swatch}
    </span>
    <span class="card-text">
      <b>{title}</b>
      <small>{meta}</small>
      {children}
    </span>
    <span class="card-tick">{glyphIcon(partly ? "minus" : "check")}</span>
  </>
)

/**
 * `partly` is left out because the card derives it from `picked`; passing both could make them
 * disagree.
 */
type CardProps = Omit<ContentsProps, "partly"> & {
  /** Nothing for what can't be picked. */
  readonly picked: Picked | undefined
  readonly press: () => void
}

/** Something that can be brought along, or left. */
export const ImportCard = ({ picked, press, ...contents }: CardProps) => (
  <button
    type="button"
    class="import-card"
    title={contents.title}
    aria-pressed={picked}
    disabled={picked === undefined}
    onClick={press}
  >
    <CardContents {...contents} partly={picked === "mixed"} />
  </button>
)
