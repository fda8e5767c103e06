/** What an establishment sells. Prices are euros with two decimals, VAT rates are fractions. */

export type Course = "starter" | "main" | "dessert" | "drink"

export interface Category {
  readonly id: string
  readonly name: string
  readonly icon?: string
  readonly course?: Course
  readonly vat?: number
  readonly parent?: string | null
}

export interface ModifierOption {
  readonly id: string
  readonly name: string
  readonly price?: number
}

export interface ModifierGroup {
  readonly id: string
  readonly name: string
  readonly required?: boolean
  readonly multi?: boolean
  readonly options: ReadonlyArray<ModifierOption>
}

export interface Variant {
  readonly id: string
  readonly name: string
  readonly price?: number | null
  readonly sku?: string
  readonly barcode?: string
  readonly image?: string
  readonly attrs?: Readonly<Record<string, unknown>>
  readonly ext?: string
}

export interface Item {
  readonly id: string
  readonly catId: string
  readonly name: string
  readonly price: number
  readonly desc?: string
  readonly brand?: string
  readonly season?: string
  readonly sku?: string
  readonly barcode?: string
  readonly image?: string
  readonly tags?: ReadonlyArray<string>
  readonly ext?: string
  readonly variants?: ReadonlyArray<Variant>
  readonly mods?: ReadonlyArray<ModifierGroup>
  readonly axes?: ReadonlyArray<string>
  readonly cmProductId?: string
}

/** A fixed price for one choice in each of several steps, or dishes of the day at their own prices. */
export interface Formula {
  readonly id: string
  readonly name: string
  readonly desc?: string
  readonly price: number
  readonly pricing?: string
  readonly active?: boolean
  readonly when?: FormulaWindow
  readonly steps?: ReadonlyArray<FormulaStep>
  readonly pickMin?: number
  readonly pickMax?: number
}

export interface FormulaStep {
  readonly id: string
  readonly name: string
  readonly min?: number
  readonly max?: number
  readonly items?: ReadonlyArray<{ readonly itemId: string; readonly sup?: number }>
  readonly catIds?: ReadonlyArray<string>
}

/** Hours of Paris ("11:30"), weekdays from Monday (1) to Sunday (7), dates as "2026-12-24". */
export interface FormulaWindow {
  readonly start?: string
  readonly end?: string
  readonly days?: ReadonlyArray<number>
  readonly from?: string
  readonly to?: string
}
