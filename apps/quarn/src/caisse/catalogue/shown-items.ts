/*
 * Decides which items the grid shows and answers questions about categories and brands.
 * `shownItems` reads the search, the brand and the category from the till's state, in that order
 * of precedence. Brands and search texts are worked out once and remembered for as long as the
 * catalogue's objects live.
 */
import type { Category, Item } from "../records/catalogue.ts"
import type { Till } from "../till.ts"

/** The category that a category stands under, or itself. There are two levels. */
export const topCategory = ({ settings }: Till, categoryId: string): Category | undefined => {
  const category = settings.categoryOf.get(categoryId)
  return settings.categoryOf.get(category?.parent ?? "") ?? category
}

/**
 * A category whose parent isn't in the catalogue counts as a top one, in step with `topCategory`.
 */
export const isTopCategory = ({ settings }: Till, { parent }: Category): boolean =>
  !settings.categoryOf.has(parent ?? "")

export const childrenOf = ({ settings }: Till, categoryId: string): ReadonlyArray<Category> =>
  settings.categories.filter(({ parent }) => parent === categoryId)

export const brandOf = ({ brand }: Item): string => String(brand ?? "").trim()

/**
 * Filed under the array of items itself: a new array gets a new list, whereas items changed in
 * place would keep the old one. The brand buttons refer to positions in this list, so its order
 * must hold between drawing and tapping.
 */
const knownBrands = new WeakMap<ReadonlyArray<Item>, ReadonlyArray<string>>()

/** Every brand of the catalogue, in the order of a French dictionary. */
export const brandsOf = ({ settings }: Till): ReadonlyArray<string> => {
  if (!settings.retail) return []
  const known = knownBrands.get(settings.items)
  if (known !== undefined) return known
  const brands = [...new Set(settings.items.map(brandOf))].filter((brand) => brand !== "")
  const sorted = brands.sort(new Intl.Collator("fr").compare)
  knownBrands.set(settings.items, sorted)
  return sorted
}

const searchTexts = new WeakMap<Item, string>()

const searchText = (item: Item, retail: boolean): string => {
  const known = searchTexts.get(item)
  if (known !== undefined) return known
  const own = [item.name, item.desc, retail ? item.brand : "", item.sku, item.barcode]
  const variants = (item.variants ?? []).flatMap(({ name, sku, barcode }) => [retail ? name : "", sku, barcode])
  const text = [...own, ...variants].filter(Boolean).join(" ").toLowerCase()
  searchTexts.set(item, text)
  return text
}

/** What the grid shows: a search looks everywhere, a brand in every category. */
export const shownItems = (till: Till): ReadonlyArray<Item> => {
  const { items, retail } = till.settings
  const { category, search, brand } = till.state.catalogue
  // Capitals don't matter but accents do: "CHE" finds "Chemise", "ete" doesn't find "été".
  const sought = search.toLowerCase()
  if (sought !== "") {
    return items.filter(
      (item) => searchText(item, retail).includes(sought) && (brand === "" || !retail || brandOf(item) === brand),
    )
  }
  if (brand !== "") return items.filter((item) => brandOf(item) === brand)
  const categories = new Set([category, ...childrenOf(till, category).map(({ id }) => id)])
  return items.filter(({ catId }) => categories.has(catId))
}
