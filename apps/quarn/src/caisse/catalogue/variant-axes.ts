import type { Item, Variant } from "../records/catalogue.ts"

export interface VariantAxis {
  readonly name: string
  readonly values: ReadonlyArray<string>
}

/** What a variant is on an axis ("Taille"), as text; empty when it says nothing. */
export const attributeOf = (variant: Variant, axis: string): string => String(variant.attrs?.[axis] ?? "")

/** The one or two ways in which an item's variants differ. */
export const variantAxes = ({ axes = [], variants = [] }: Item): ReadonlyArray<VariantAxis> =>
  axes
    .filter((name) => typeof name === "string" && name !== "")
    .slice(0, 2)
    .map((name) => ({
      name,
      values: [...new Set(variants.map((variant) => attributeOf(variant, name)))].filter((value) => value !== ""),
    }))
    .filter(({ values }) => values.length > 0)

export const variantByAxes = (
  { variants = [] }: Item,
  [first, second]: ReadonlyArray<VariantAxis>,
  firstValue: string,
  secondValue?: string,
): Variant | undefined =>
  variants.find(
    (variant) =>
      first !== undefined &&
      attributeOf(variant, first.name) === firstValue &&
      (second === undefined || attributeOf(variant, second.name) === secondValue),
  )

const axisText = ({ name, values }: VariantAxis): string => {
  const word = name.toLowerCase()
  return `${values.length} ${word}${values.length > 1 && !/[sxz]$/.test(word) ? "s" : ""}`
}

/** "4 tailles · 3 couleurs", or the count with the shop's word for variants. */
export const variantSummary = (item: Item, word: string): string => {
  const axes = variantAxes(item)
  return axes.length > 0 ? axes.map(axisText).join(" · ") : `${item.variants?.length ?? 0} ${word}`
}
