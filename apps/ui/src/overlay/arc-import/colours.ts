/*
 * Works out the colours of the import: two ends and an ink for each card, and up to four colours
 * for the sheet's glow. A space's own colours count only as six-digit hex; without any, its card
 * gets hues from its title, and the glow is filled up from fixed defaults. The same input gives
 * the same colours each time.
 */
import type { ArcLibrary, ArcSpace } from "@ferrune/protocol"
import type { Colours } from "../import-sheet/index.ts"
import type { LeftOut } from "./library.ts"

const WHITE = "#ffffff"
const DARK_INK = "#2c1a11"
/** Above this a colour is too light to carry white. */
const LIGHT = 0.62

const ARC_GLOW_DEFAULTS = ["#c2542d", "#f2a541", "#e9895f", "#f6c98a"]

export const FAVORITES_COLOURS: Colours = { from: "var(--accent)", to: "var(--ember)", ink: WHITE }
export const SIGN_IN_COLOURS: Colours = { from: "#2f8f7b", to: "#8fd0a2", ink: WHITE }
export const EXTENSION_COLOURS: Colours = { from: "#5867d8", to: "#a48df0", ink: WHITE }

/**
 * Short forms such as #fff must fail, as luminance reads exactly three bytes.
 */
const isColour = (text: string): boolean => /^#[\da-f]{6}$/i.test(text)

/**
 * Runs from 0 for black to 1 for white, with green weighing most.
 */
const luminance = (hex: string): number => {
  const value = Number.parseInt(hex.slice(1), 16)
  return (0.2126 * (value >> 16) + 0.7152 * ((value >> 8) & 255) + 0.0722 * (value & 255)) / 255
}

/** A hue that a name always has. */
const titleHue = (title: string): number =>
  Array.from(title).reduce((hue, character) => (hue * 31 + (character.codePointAt(0) ?? 0)) % 360, 7)

export const spaceColors = ({ title, colors }: Pick<ArcSpace, "title" | "colors">): Colours => {
  const known = colors.filter(isColour)
  const [from, to] = [known[0], known.at(-1)]
  // Both are missing or neither is, as a single valid colour is first and last at once.
  if (from === undefined || to === undefined) {
    // "Work" gives hue 96, so the other end is at 138; the modulo keeps the sum within the circle.
    const hue = titleHue(title)
    return { from: `hsl(${hue} 58% 56%)`, to: `hsl(${(hue + 42) % 360} 68% 66%)`, ink: WHITE }
  }
  return { from, to, ink: (luminance(from) + luminance(to)) / 2 > LIGHT ? DARK_INK : WHITE }
}

/** The light of the spaces that come along. */
export const arcGlow = ({ leftSpaces }: Pick<LeftOut, "leftSpaces">, library?: ArcLibrary): ReadonlyArray<string> => {
  const picked = library?.spaces.filter(({ id, pinned }) => pinned.length > 0 && !leftSpaces.includes(id)) ?? []
  const colours = picked.flatMap((space) => space.colors.filter(isColour).slice(0, 2))
  // Repeats go before the cut, so a colour that two spaces share takes one place and not two.
  return [...new Set([...colours, ...ARC_GLOW_DEFAULTS])].slice(0, 4)
}
