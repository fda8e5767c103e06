/** Drawn like the browser's own glyphs: one path on a square of 24. Lucide shapes, whose licence stands beside the look. */
const SHAPES = {
  calculator:
    "M6 2h12a2 2 0 0 1 2 2v16a2 2 0 0 1 -2 2h-12a2 2 0 0 1 -2 -2v-16a2 2 0 0 1 2 -2zM8 6h8M16 14v4M16 10h.01M12 10h.01M8 10h.01M12 14h.01M8 14h.01M12 18h.01M8 18h.01",
  chart: "M16 7h6v6M22 7l-8.5 8.5-5-5L2 17",
  length:
    "M21.3 15.3a2.4 2.4 0 0 1 0 3.4l-2.6 2.6a2.4 2.4 0 0 1-3.4 0L2.7 8.7a2.41 2.41 0 0 1 0-3.4l2.6-2.6a2.41 2.41 0 0 1 3.4 0ZM14.5 12.5l2-2M11.5 9.5l2-2M8.5 6.5l2-2M17.5 15.5l2-2",
  weight:
    "M9 5a3 3 0 1 0 6 0a3 3 0 1 0 -6 0zM6.5 8a2 2 0 0 0-1.905 1.46L2.1 18.5A2 2 0 0 0 4 21h16a2 2 0 0 0 1.925-2.54L19.4 9.5A2 2 0 0 0 17.48 8Z",
  temperature: "M14 4v10.54a4 4 0 1 1-4 0V4a2 2 0 0 1 4 0Z",
  area: "M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1 -2 2h-14a2 2 0 0 1 -2 -2v-14a2 2 0 0 1 2 -2zM16 8l-8 8M12 8h4v4M12 16H8v-4",
  volume: "M4.5 3h15M6 3v16a2 2 0 0 0 2 2h8a2 2 0 0 0 2-2V3M6 14h12",
  swap: "M8 3 4 7l4 4M4 7h16M16 21l4-4-4-4M20 17H4",
}
/**
 * Taken from the keys above, so a new shape extends the type by itself, and a misspelt or removed
 * name fails type checking where it is used.
 */
export type PageIconName = keyof typeof SHAPES

/**
 * Hidden from screen readers, so a button that shows nothing but this icon needs a label of its
 * own. The name can only be a key of the table, so there is always a path to draw.
 */
export const PageIcon = ({ name }: { readonly name: PageIconName }) => (
  <svg class="icon" viewBox="0 0 24 24" aria-hidden="true">
    <path d={SHAPES[name]} />
  </svg>
)
