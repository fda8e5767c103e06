/*
 * Draws the boost part of the site controls, in one of two forms. Without a boost it offers to
 * create one, and zapping is already possible; with one it shows the switch, the looks, the zaps
 * and the code. The rows keep no state: what is marked comes from the boost passed in, and clicks
 * go out as messages, so a choice shows only after a changed boost arrives.
 */
import { glyphIcon, IconButton, Switch } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import {
  BOOST_COLORS,
  BOOST_FAMILIES,
  BOOST_FONTS,
  BOOST_TINT_COLORS,
  BOOST_TINTS,
  type Boost,
  type BoostColors,
  type BoostFont,
  type BoostTint,
} from "@ferrune/protocol"
import type { ComponentChildren } from "preact"
import { boostCodeSummary } from "./labels.ts"
import type { BoostMessage } from "./message.ts"

/**
 * Must name each member of the font type, so a new font doesn't compile until it has a name here.
 * The chips all read "Aa"; these names are their accessible labels and tooltips.
 */
const FONT_NAMES: Readonly<Record<BoostFont, string>> = {
  Original: "Site's Own",
  Sans: "Sans Serif",
  Serif: "Serif",
  Mono: "Monospace",
  Rounded: "Rounded",
}

/**
 * Unlike the font names, these are also the visible text of the chips.
 */
const COLORS_NAMES: Readonly<Record<BoostColors, string>> = {
  Original: "Original",
  Dark: "Dark",
  Grayscale: "Grey",
  Sepia: "Sepia",
}

/**
 * A tint is shown by its own value, except for "None".
 */
const tintName = (tint: BoostTint) => (tint === "None" ? "No Tint" : tint)

/**
 * The type parameter ties the values, the current one and the callbacks to the same union, so a
 * font can't be passed where a tint is chosen.
 */
type ChipsProps<Value extends string> = {
  readonly label: string
  readonly values: ReadonlyArray<Value>
  readonly current: Value
  /**
   * Gives both the accessible label and the tooltip, which a chip without text depends on.
   */
  readonly name: (value: Value) => string
  readonly choose: (value: Value) => void
  readonly class: (value: Value) => string
  /**
   * Left out when the class alone makes the look, as for the colours.
   */
  readonly style?: (value: Value) => Readonly<Record<string, string | undefined>>
  /**
   * Left out for tints, whose buttons are empty and show just their style.
   */
  readonly text?: (value: Value) => ComponentChildren
}

/**
 * Draws one button per value and marks as pressed the one equal to the current value. The values
 * are also the keys, so the list may hold no duplicates. A click reports the value even when it is
 * already the current one.
 */
const Chips = <Value extends string>(props: ChipsProps<Value>) => (
  // biome-ignore lint/a11y/useSemanticElements: a fieldset lays its children out in its own way
  <div class="chips" role="group" aria-label={props.label}>
    {props.values.map((value) => (
      <button
        key={value}
        type="button"
        class={props.class(value)}
        style={props.style?.(value)}
        aria-label={props.name(value)}
        aria-pressed={value === props.current}
        title={props.name(value)}
        onClick={() => props.choose(value)}
      >
        {props.text?.(value)}
      </button>
    ))}
  </div>
)

/**
 * Lets a row say whether it can be drawn without a boost: the zap row accepts null, while the
 * looks and the code need a real one.
 */
type RowsProps<Kept extends Boost | null> = { readonly boost: Kept; readonly send: Send<BoostMessage> }

const zapRow = ({ boost, send }: RowsProps<Boost | null>) => {
  // No boost counts as no zaps. At 0 the row is tall and explains itself; at 3 it is marked, reads
  // "3 hidden" and gains the button that brings the elements back.
  const count = boost?.zaps.length ?? 0
  return (
    <div class="row-with-button">
      <button
        type="button"
        class={count > 0 ? "row ink on" : "row ink tall"}
        onClick={() => send({ _tag: "ClickedZap" })}
      >
        {glyphIcon("zap")}
        <span class="label">Zap</span>
        <span class="soft">{count === 0 ? "Click things on the page to hide them" : `${count} hidden`}</span>
      </button>
      {count > 0 && (
        <IconButton
          small
          icon="reload"
          label="Show Zapped Elements Again"
          title="Show Again"
          onClick={() => send({ _tag: "ClickedRestoreZapped" })}
        />
      )}
    </div>
  )
}

/**
 * A boost that is turned off keeps its chips, marked by a class and not disabled, so their clicks
 * are still sent. "Original" and "None" get an empty style, which leaves those chips with the look
 * of the interface.
 */
const looks = ({ boost, send }: RowsProps<Boost>) => (
  <div class={boost.enabled ? "looks" : "looks off"}>
    <Chips
      label="Font"
      values={BOOST_FONTS}
      current={boost.font}
      name={(font) => FONT_NAMES[font]}
      choose={(font) => send({ _tag: "ClickedBoostFont", font })}
      class={() => "chip"}
      style={(font) => (font === "Original" ? {} : { fontFamily: BOOST_FAMILIES[font] })}
      text={() => "Aa"}
    />
    <Chips
      label="Colours"
      values={BOOST_COLORS}
      current={boost.colors}
      name={(colors) => COLORS_NAMES[colors]}
      choose={(colors) => send({ _tag: "ClickedBoostColors", colors })}
      class={(colors) => `chip colors-${colors.toLowerCase()}`}
      text={(colors) => COLORS_NAMES[colors]}
    />
    <Chips
      label="Tint"
      values={BOOST_TINTS}
      current={boost.tint}
      name={tintName}
      choose={(tint) => send({ _tag: "ClickedBoostTint", tint })}
      class={() => "chip tint"}
      style={(tint) => (tint === "None" ? {} : { "--tint": BOOST_TINT_COLORS[tint] })}
    />
  </div>
)

const codeRow = ({ boost, send }: RowsProps<Boost>) => {
  // White space alone doesn't count as code. The summary trims in the same way, so a row marked as
  // on is one whose summary names CSS or JavaScript; change both together.
  const hasCode = boost.css.trim() !== "" || boost.js.trim() !== ""
  return (
    <button type="button" class={hasCode ? "row ink on" : "row ink"} onClick={() => send({ _tag: "ClickedEditCode" })}>
      {glyphIcon("code")}
      <span class="label">Code</span>
      <span class="soft">{boostCodeSummary(boost)}</span>
    </button>
  )
}

/**
 * The host is passed separately because there may be no boost to take it from. Once there is one,
 * the switch is labelled with the boost's own host.
 */
type BoostRowsProps = RowsProps<Boost | null> & { readonly host: string }

/** How the user wants the site to look. */
export const BoostRows = ({ host, boost, send }: BoostRowsProps) =>
  boost === null ? (
    <>
      <h3>Boost</h3>
      <button type="button" class="row ink tall" onClick={() => send({ _tag: "ClickedCreateBoost" })}>
        {glyphIcon("sparkle")}
        <span class="label">Boost {host}</span>
        <span class="soft">Change how it looks, for you</span>
      </button>
      {zapRow({ boost, send })}
    </>
  ) : (
    <>
      <h3 title={boost.enabled ? "Turn Off" : "Turn On"}>
        Boost
        <Switch label={`Boost ${boost.host}`} on={boost.enabled} change={() => send({ _tag: "ClickedBoostSwitch" })} />
      </h3>
      {looks({ boost, send })}
      {zapRow({ boost, send })}
      {codeRow({ boost, send })}
    </>
  )
