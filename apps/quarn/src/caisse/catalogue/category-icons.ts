/*
 * Gives a shop's category a line drawing in place of its emoji. The table lists emoji that share a
 * drawing, a map with one entry per emoji is built from it once on loading, and `categoryIcon`
 * only looks things up there. An emoji without an entry, or none at all, gets the label drawing.
 */
import type { Markup } from "../markup/html.ts"
import { icon } from "../markup/icons.ts"

const GLASS = "M8 22h8|M12 15v7|M6 2h12l-1 7a5 5 0 0 1-10 0z"

/** A drawing for the emoji that a shop chose. */
const DRAWINGS: ReadonlyArray<readonly [emoji: string, paths: string]> = [
  [
    "🎟 🎫",
    "M2 9a3 3 0 0 1 0 6v2a2 2 0 0 0 2 2h16a2 2 0 0 0 2-2v-2a3 3 0 0 1 0-6V7a2 2 0 0 0-2-2H4a2 2 0 0 0-2 2z|M13 5v14",
  ],
  ["🎭 🎬 🎵", "M9 18V5l12-2v13|M6 15a3 3 0 1 0 0 6a3 3 0 1 0 0-6z|M18 13a3 3 0 1 0 0 6a3 3 0 1 0 0-6z"],
  [
    "🎁",
    "M20 12v10H4V12|M2 7h20v5H2z|M12 22V7|M12 7H7.5a2.5 2.5 0 0 1 0-5C11 2 12 7 12 7z|M12 7h4.5a2.5 2.5 0 0 0 0-5C13 2 12 7 12 7z",
  ],
  [
    "☕ 🥤 🍵",
    "M10 2v2|M14 2v2|M6 2v2|M16 8a1 1 0 0 1 1 1v8a4 4 0 0 1-4 4H7a4 4 0 0 1-4-4V9a1 1 0 0 1 1-1h14a4 4 0 1 1 0 8h-1",
  ],
  ["🍺 🍻 🍹 🍷 🥂 🍸 🍾", GLASS],
  [
    "🥐 🥖 🍰 🍪 🥪 🌭 🧀 🍏 🍎 🍕 🍔 🍽 🍝 🥗",
    "M3 2v7c0 1.1.9 2 2 2h4a2 2 0 0 0 2-2V2|M7 2v20|M21 15V2a5 5 0 0 0-5 5v6c0 1.1.9 2 2 2zm0 0v7",
  ],
  [
    "👕 🧣 👟 👗 👖",
    "M20.4 3.5 16 2a4 4 0 0 1-8 0L3.6 3.5a2 2 0 0 0-1.3 2.2l.6 3.5a1 1 0 0 0 1 .8H6v10c0 1.1.9 2 2 2h8a2 2 0 0 0 2-2V10h2.1a1 1 0 0 0 1-.8l.6-3.5a2 2 0 0 0-1.3-2.2z",
  ],
  [
    "📚 📖",
    "M12 7v14|M3 18a1 1 0 0 1-1-1V4a1 1 0 0 1 1-1h5a4 4 0 0 1 4 4 4 4 0 0 1 4-4h5a1 1 0 0 1 1 1v13a1 1 0 0 1-1 1h-6a3 3 0 0 0-3 3 3 3 0 0 0-3-3z",
  ],
  ["🛍", "M6 2 3 6v14a2 2 0 0 0 2 2h14a2 2 0 0 0 2-2V6l-3-4z|M3 6h18|M16 10a4 4 0 0 1-8 0"],
  [
    "🖼 🎨",
    "M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2z|M9 7a2 2 0 1 0 0 4a2 2 0 1 0 0-4z|M21 15l-3.1-3.1a2 2 0 0 0-2.8 0L6 21",
  ],
  [
    "🏸 🎾 ⚽ 🏀",
    "M6 9H4.5a2.5 2.5 0 0 1 0-5H6|M18 9h1.5a2.5 2.5 0 0 0 0-5H18|M4 22h16|M10 14.7V17c0 .6-.5 1-1 1.2-1.2.5-2 2-2 3.8|M14 14.7V17c0 .6.5 1 1 1.2 1.2.5 2 2 2 3.8|M18 2H6v7a6 6 0 0 0 12 0z",
  ],
  ["🔁", "M17 2l4 4-4 4|M3 11v-1a4 4 0 0 1 4-4h14|M7 22l-4-4 4-4|M21 13v1a4 4 0 0 1-4 4H3"],
]

const TAG = icon(
  "M12.6 2.6A2 2 0 0 0 11.2 2H4a2 2 0 0 0-2 2v7.2a2 2 0 0 0 .6 1.4l8.7 8.7a2.4 2.4 0 0 0 3.4 0l6.6-6.6a2.4 2.4 0 0 0 0-3.4z|M7.5 7.5h.01",
)

/**
 * "🎟 🎫" becomes two entries. Emoji in a row are parted by exactly one space, and one that stood in
 * two rows would get the drawing of the later.
 */
const drawn = new Map(DRAWINGS.flatMap(([emoji, paths]) => emoji.split(" ").map((one) => [one, icon(paths)] as const)))

/**
 * The same emoji may come with or without an invisible variation selector, so that and the joiner
 * are removed before the lookup. The table's emoji must be written without them, or they would
 * never be found.
 */
export const categoryIcon = (emoji: string | undefined): Markup =>
  drawn.get((emoji ?? "").replace(/[\u{FE0F}\u{200D}]/gu, "")) ?? TAG
