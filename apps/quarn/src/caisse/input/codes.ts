/*
 * Turns scanned or typed text into what it names: an item or variant, a loyalty card code or a
 * gift voucher code. Catalogue codes are compared trimmed and in lower case, first in a table
 * built from the settings, then in what the add-ons supply. Card and voucher codes are recognised
 * by their shape alone, so a match doesn't say that the card or voucher exists.
 */
import type { Item, Variant } from "../records/catalogue.ts"
import type { Settings } from "../settings.ts"
import type { Till } from "../till.ts"

export interface CodeTarget {
  readonly item: Item
  readonly variant: Variant | null
}

const normalised = (code: unknown): string =>
  String(code ?? "")
    .trim()
    .toLowerCase()

/**
 * Built once per Settings object: a new object gets a new table, but items changed within the same
 * object would not be seen.
 */
const tables = new WeakMap<Settings, ReadonlyMap<string, CodeTarget>>()

/** Of two items with the same code the first one has it; a variant's own code goes before an item's. */
const codeTable = (settings: Settings): ReadonlyMap<string, CodeTarget> => {
  const known = tables.get(settings)
  if (known !== undefined) return known
  const table = new Map<string, CodeTarget>()
  for (const item of settings.items) {
    for (const code of [item.barcode, item.sku].map(normalised)) {
      if (code !== "" && !table.has(code)) table.set(code, { item, variant: null })
    }
    for (const variant of item.variants ?? []) {
      // No check for an earlier entry here: a variant replaces an item with the same code, and of
      // two variants the one read last stays.
      for (const code of [variant.barcode, variant.sku].map(normalised))
        if (code !== "") table.set(code, { item, variant })
    }
  }
  tables.set(settings, table)
  return table
}

type AddedCodes = Readonly<Record<string, { readonly itemId?: string; readonly variantId?: string } | undefined>>

const lookupInAddOns = ({ addOns, settings }: Till, code: string): CodeTarget | undefined => {
  for (const hooks of addOns.hooks) {
    if (typeof hooks.codes !== "function") continue
    let added: AddedCodes | null | undefined
    try {
      added = hooks.codes()
    } catch {
      continue
    }
    // The code is already in lower case, so an add-on's keys must be, too.
    const entry = added?.[code]
    const item = settings.itemOf.get(entry?.itemId ?? "")
    if (item === undefined) continue
    return { item, variant: item.variants?.find(({ id }) => id === entry?.variantId) ?? null }
  }
  return undefined
}

/** What a barcode or a reference names. */
export const codeLookup = (till: Till, text: unknown): CodeTarget | undefined => {
  const code = normalised(text)
  return code === "" ? undefined : (codeTable(till.settings).get(code) ?? lookupInAddOns(till, code))
}

/** The code of a loyalty card, or nothing. */
export const cardCodeOf = (text: unknown): string | null => {
  // Four letters and twelve characters, so 16 in all once blanks are gone; upper and lower case
  // stay as typed.
  const code = String(text ?? "").replace(/[\r\n\t ]/g, "")
  return /^(qevc.{12}|vqwc.{12})$/i.test(code) ? code : null
}

/** The code of a gift voucher, or nothing. */
export const giftCodeOf = (text: unknown): string | null => {
  const code = String(text ?? "")
    .toUpperCase()
    .replace(/\s/g, "")
  return /^(QEVG1\.[A-Z0-9]{8}|G-?[A-Z0-9]{4}-?[A-Z0-9]{4})$/.test(code) ? code : null
}
