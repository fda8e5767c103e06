/** The few words that mods and what stands around them are styled with. */
const KIT_FONTS = {
  display: { size: 32, weight: 550, tracking: -1 },
  metric: { size: 24, weight: 550, tracking: -1 },
  heading: { size: 13, weight: 600, tracking: -0.13 },
  body: { size: 13, weight: 400, tracking: 0 },
  label: { size: 12, weight: 600, tracking: 0 },
  caption: { size: 12, weight: 400, tracking: 0 },
  small: { size: 11, weight: 400, tracking: 0 },
} as const

const KIT_COLORS = ["text", "muted", "accent", "key", "field", "card", "line", "palette", "hover", "pressed"] as const

const KIT_SPACES = { xs: 4, sm: 6, md: 8, lg: 12, xl: 16 } as const

type Color = (typeof KIT_COLORS)[number]
/**
 * Either a named step or a plain number of pixels.
 */
type Space = keyof typeof KIT_SPACES | number

export type KitStyle = {
  readonly font?: keyof typeof KIT_FONTS
  readonly foreground?: Color
  readonly background?: Color
  readonly layout?: "row" | "column"
  readonly gap?: Space
  readonly padding?: Space
  readonly radius?: Space
  readonly width?: number
  readonly height?: number
  readonly expand?: boolean
}

type Style = Readonly<Record<string, string>>
/**
 * Undefined says that the value isn't one of the rule's words; `kitStyle` turns that into its
 * error. Values come in as unknown because the types don't hold at run time.
 */
type Rule = (value: unknown) => Style | undefined

/**
 * Zero passes; negative numbers, NaN and numeric strings such as "12" don't.
 */
const isLength = (value: unknown): value is number => typeof value === "number" && value >= 0

const pixels =
  (property: string): Rule =>
  (value) =>
    isLength(value) ? { [property]: `${value}px` } : undefined

/**
 * Swaps a named step for its number, then leaves the check to `pixels`: "lg" becomes 12 and then
 * "12px", 10 becomes "10px", and an unknown name stays a string, which is refused.
 */
const space =
  (property: string): Rule =>
  (value) =>
    pixels(property)(Object.hasOwn(KIT_SPACES, String(value)) ? KIT_SPACES[value as keyof typeof KIT_SPACES] : value)

/**
 * "muted" is the one word whose variable is named otherwise: it gives `var(--text-muted)`, while
 * "accent" gives `var(--accent)`.
 */
const color =
  (property: string): Rule =>
  (value) =>
    KIT_COLORS.includes(value as Color)
      ? { [property]: `var(--${value === "muted" ? "text-muted" : value})` }
      : undefined

const fontStyle: Rule = (value) => {
  // A plain lookup would also find inherited names such as "toString".
  if (!Object.hasOwn(KIT_FONTS, String(value))) return undefined
  const { size, weight, tracking } = KIT_FONTS[value as keyof typeof KIT_FONTS]
  return { fontSize: `${size}px`, fontWeight: `${weight}`, letterSpacing: `${tracking}px` }
}

const LAYOUTS: Readonly<Record<string, Style>> = {
  row: { display: "flex", flexDirection: "row", alignItems: "center" },
  column: { display: "flex", flexDirection: "column" },
}

/**
 * Keyed by `KitStyle`, so a word added there doesn't compile until it has a rule here.
 */
const RULES: Readonly<Record<keyof KitStyle, Rule>> = {
  font: fontStyle,
  foreground: color("color"),
  background: color("backgroundColor"),
  layout: (value) => LAYOUTS[String(value)],
  gap: space("gap"),
  padding: space("padding"),
  radius: space("borderRadius"),
  width: pixels("width"),
  height: pixels("height"),
  expand: (value) => (typeof value === "boolean" ? { flex: value ? "1" : "none" } : undefined),
}

/** The style that the words stand for. One that is no such word is an error. */
export const kitStyle = (tokens: KitStyle): Style =>
  Object.assign(
    {},
    ...Object.entries(tokens).map(([name, value]) => {
      // A word that is present but undefined throws too, so callers have to leave out what they
      // don't set.
      const style = Object.hasOwn(RULES, name) ? RULES[name as keyof KitStyle](value) : undefined
      if (style === undefined) throw new Error(`There is no style "${name}: ${value}"`)
      return style
    }),
  )
