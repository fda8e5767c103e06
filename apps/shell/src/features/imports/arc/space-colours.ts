/*
 * Finds the colours of a space in its loosely shaped settings, without relying on a fixed layout.
 * coloursOfSpace has search walk the window background and note what it meets in a shared Found,
 * then prefers a gradient, then a single colour, then the palette's middle tone, and gives an
 * empty list if none is there.
 */
import { colourOf } from "./colour.ts"

const isObject = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === "object" && value !== null

/**
 * A step through a missing or non-object value gives undefined, and so do the steps after it, so
 * callers needn't check each level.
 */
const at = (value: unknown, ...path: ReadonlyArray<string>): unknown =>
  path.reduce<unknown>((inner, name) => (isObject(inner) ? inner[name] : undefined), value)

interface Found {
  gradient?: ReadonlyArray<string>
  single?: string
}

/** Notes the first gradient and the first single colour below the value, depth first. */
const search = (value: unknown, found: Found): void => {
  if (Array.isArray(value)) {
    for (const element of value) search(element, found)
  } else if (isObject(value)) {
    const single = colourOf(value)
    // A value that is itself a colour ends the descent. The ??= keeps the first one met.
    if (single !== undefined) {
      found.single ??= single
      return
    }
    const gradient = Array.isArray(value.baseColors) ? value.baseColors.flatMap((base) => colourOf(base) ?? []) : []
    if (gradient.length > 0) found.gradient ??= gradient
    // The walk goes on after a gradient, and into its baseColors too, so the gradient's first
    // colour may also be noted as the single one. That doesn't change the result, since a gradient
    // is preferred.
    for (const member of Object.values(value)) search(member, found)
  }
}

/** The colours that a space is known by. */
export const coloursOfSpace = (customInfo: unknown): ReadonlyArray<string> => {
  const found: Found = {}
  search(at(customInfo, "windowTheme", "background"), found)
  if (found.gradient !== undefined) return found.gradient
  const single = found.single ?? colourOf(at(customInfo, "primaryColorPalette", "midTone"))
  return single === undefined ? [] : [single]
}
