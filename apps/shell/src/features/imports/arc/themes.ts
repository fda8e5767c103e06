/*
 * Turns the spaces of a saved sidebar into themes. arcThemes decodes each space on its own, so one
 * that doesn't fit the schemas is left out, and passes its background and palette to lookOf. That
 * builds one or two backdrops through arcBackdropOf, which gets its colours from fillOf. A space
 * whose look can't be built gives no theme.
 */
import { type Backdrop, MAX_THEME_COLORS, type Scheme, type Theme, ThemeId, type ThemeLook } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { decodeJson } from "../../../core/storage/saved-file.ts"
import { hexOf } from "./colour.ts"

const ArcColor = Schema.Struct({
  red: Schema.Finite,
  green: Schema.Finite,
  blue: Schema.Finite,
  alpha: Schema.optionalKey(Schema.Finite),
})

const Modifiers = Schema.optionalKey(
  Schema.Struct({
    intensityFactor: Schema.optionalKey(Schema.Finite),
    noiseFactor: Schema.optionalKey(Schema.Finite),
  }),
)

/**
 * The two forms are told apart by which key is present, and fillOf branches on the same key.
 */
const ArcFill = Schema.Union([
  Schema.Struct({
    blendedSingleColor: Schema.Struct({ _0: Schema.Struct({ color: ArcColor, modifiers: Modifiers }) }),
  }),
  Schema.Struct({
    blendedGradient: Schema.Struct({
      _0: Schema.Struct({
        baseColors: Schema.Array(ArcColor),
        overlayColors: Schema.optionalKey(Schema.Array(ArcColor)),
        modifiers: Modifiers,
      }),
    }),
  }),
])

const ArcBackground = Schema.Struct({
  contentOverBackgroundAppearance: Schema.Literals(["light", "dark"]),
  style: Schema.Struct({ color: Schema.Struct({ _0: ArcFill }) }),
})
type ArcBackground = typeof ArcBackground.Type

/**
 * A background is either one for both appearances or a pair with one for each; lookOf branches on
 * the key.
 */
const ArcWindowBackground = Schema.Union([
  Schema.Struct({ single: Schema.Struct({ _0: ArcBackground }) }),
  Schema.Struct({ appearanceBased: Schema.Struct({ light: ArcBackground, dark: ArcBackground }) }),
])

const Side = Schema.optionalKey(Schema.Struct({ background: Schema.optionalKey(ArcColor) }))
const Palette = Schema.Struct({
  appearanceBased: Schema.optionalKey(Schema.Struct({ light: Side, dark: Side })),
})

const ArcThemeSpace = Schema.Struct({
  id: Schema.String,
  title: Schema.optionalKey(Schema.String),
  customInfo: Schema.Struct({
    windowTheme: Schema.Struct({
      background: ArcWindowBackground,
      semanticColorPalette: Schema.optionalKey(Palette),
    }),
  }),
})

/**
 * Spaces stay undecoded here so that each can fail alone later. A container without spaces counts
 * as having none.
 */
const decodeSidebar = decodeJson(
  Schema.Struct({
    sidebar: Schema.Struct({
      containers: Schema.Array(Schema.Struct({ spaces: Schema.optionalKey(Schema.Array(Schema.Unknown)) })),
    }),
  }),
)
const decodeSpace = Schema.decodeUnknownOption(ArcThemeSpace)

/**
 * Keeps a factor within 0 and 1: 1.4 becomes 1 and -0.2 becomes 0.
 */
const share = (value: number) => Math.min(1, Math.max(0, value))

/**
 * Brings both forms to one list of colours. A gradient's base colours come before its overlays, so
 * they are kept first when the list is cut to the limit.
 */
const fillOf = (fill: typeof ArcFill.Type) => {
  if ("blendedSingleColor" in fill) {
    const { color, modifiers } = fill.blendedSingleColor._0
    return { colors: [color], modifiers }
  }
  const { baseColors, overlayColors = [], modifiers } = fill.blendedGradient._0
  return { colors: [...baseColors, ...overlayColors], modifiers }
}

/** Nothing for a background without a colour that can be seen. */
const arcBackdropOf = ({ contentOverBackgroundAppearance, style }: ArcBackground): Backdrop | undefined => {
  const { colors, modifiers } = fillOf(style.color._0)
  // A colour without an alpha counts as opaque; only those with an alpha of 0 or less are dropped.
  const visible = colors.filter(({ alpha = 1 }) => alpha > 0).map(hexOf)
  // Repeats are removed before the cut, so they don't use up places: with a limit of 3, A, A, B, C
  // gives A, B, C. Taking the first apart proves to the type that the list isn't empty.
  const [first, ...others] = [...new Set(visible)].slice(0, MAX_THEME_COLORS)
  if (first === undefined) return undefined
  return {
    colors: [first, ...others],
    intensity: share(modifiers?.intensityFactor ?? 1),
    grain: share(modifiers?.noiseFactor ?? 0),
    scheme: contentOverBackgroundAppearance === "dark" ? "Dark" : "Light",
  }
}

/**
 * A pair becomes an adaptive look. A single background becomes one too if the palette has a
 * background for the opposite scheme, and a fixed look if not.
 */
export const lookOf = (
  background: typeof ArcWindowBackground.Type,
  palette: typeof Palette.Type | undefined,
): ThemeLook | undefined => {
  if ("appearanceBased" in background) {
    const [light, dark] = [
      arcBackdropOf(background.appearanceBased.light),
      arcBackdropOf(background.appearanceBased.dark),
    ]
    // Both sides are needed: if either has no visible colour, the result is undefined and the
    // space gets no theme.
    return light && dark && { _tag: "Adaptive", light, dark }
  }
  const backdrop = arcBackdropOf(background.single._0)
  if (backdrop === undefined) return undefined
  // The scheme that the background doesn't cover. For a light backdrop this is Dark, so the
  // palette's dark background is looked up, and the backdrop itself becomes the light side of the
  // result.
  const other: Scheme = backdrop.scheme === "Light" ? "Dark" : "Light"
  const colour = palette?.appearanceBased?.[other === "Dark" ? "dark" : "light"]?.background
  if (colour === undefined) return { _tag: "Fixed", backdrop }
  // Intensity and grain are carried over from the known backdrop; only the colours and the scheme
  // differ.
  const opposite: Backdrop = { ...backdrop, colors: [hexOf(colour)], scheme: other }
  return other === "Dark"
    ? { _tag: "Adaptive", light: backdrop, dark: opposite }
    : { _tag: "Adaptive", light: opposite, dark: backdrop }
}

/**
 * Depends on the space's id alone, so the same space gets the same theme id each time, even after
 * a change of title.
 */
export const arcThemeId = (space: string): ThemeId => ThemeId.make(`arc-${space}`)

/** The looks of the sidebar's spaces; nothing for a text that is no sidebar. */
export const arcThemes = (text: string): ReadonlyArray<Theme> | undefined => {
  const sidebar = Option.getOrUndefined(decodeSidebar(text))
  // Counts only spaces that have a look but no title, so the numbers run without gaps: an untitled
  // space that is dropped below uses none up.
  let untitled = 0
  return sidebar?.sidebar.containers
    .flatMap(({ spaces = [] }) => spaces)
    .flatMap((space) => Option.toArray(decodeSpace(space)))
    .flatMap(({ id, title = "", customInfo: { windowTheme } }): ReadonlyArray<Theme> => {
      const look = lookOf(windowTheme.background, windowTheme.semanticColorPalette)
      if (look === undefined) return []
      const name = title.trim() || `Arc Space ${++untitled}`
      return [{ id: arcThemeId(id), name, origin: "Arc", look }]
    })
}
