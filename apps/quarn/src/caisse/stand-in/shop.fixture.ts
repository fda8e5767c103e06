/*
 * Supplies two contrasting establishments and the boot record that starts a till on either. The
 * restaurant has a floor and an item with a paid option; the boutique has variants, barcodes and
 * its own wording. Tests pick one, pass it through `bootOf` for the till and give the same one to
 * the register, whose names and courses come from its menu. The three tables start at x 40, 220
 * and 400 and are 120 wide, so the last ends at 520 of 600.
 */
import type { BootRecord, Establishment } from "../records/boot.ts"

/** A small restaurant with a floor: kitchen, courses, seats, tips. */
export const restaurant: Establishment = {
  name: "Le Comptoir",
  kind: "restaurant",
  defaultCovers: 2,
  categories: [
    { id: "plats", name: "Plats", course: "main", vat: 0.1 },
    { id: "vins", name: "Vins", course: "drink", vat: 0.2 },
  ],
  menu: [
    { id: "burger", catId: "plats", name: "Burger", price: 14.5 },
    {
      id: "pizza",
      catId: "plats",
      name: "Pizza",
      price: 12,
      mods: [{ id: "extra", name: "Suppléments", multi: true, options: [{ id: "egg", name: "Œuf", price: 1 }] }],
    },
    { id: "rouge", catId: "vins", name: "Verre de rouge", price: 5.5, barcode: "3017620422003" },
  ],
  floor: {
    width: 600,
    height: 400,
    sections: [{ id: "salle", name: "Salle" }],
    tables: ["1", "2", "3"].map((label, at) => ({
      id: `t${label}`,
      label,
      sectionId: "salle",
      seats: 4,
      x: 40 + at * 180,
      y: 60,
      w: 120,
      h: 120,
    })),
  },
}

/** A clothes shop: stock, sizes, customers on account. */
export const boutique: Establishment = {
  name: "Maison Lin",
  kind: "boutique",
  posDefaultView: "counter",
  categories: [{ id: "hauts", name: "Hauts", course: "main", vat: 0.2 }],
  menu: [
    { id: "shirt", catId: "hauts", name: "Chemise", price: 49, ext: "s-shirt", barcode: "2000000000015" },
    {
      id: "tee",
      catId: "hauts",
      name: "T-shirt",
      price: 19,
      axes: ["Taille"],
      variants: [
        { id: "m", name: "M", ext: "s-tee-m", attrs: { Taille: "M" }, barcode: "2000000000022" },
        { id: "l", name: "L", ext: "s-tee-l", attrs: { Taille: "L" } },
      ],
    },
  ],
  profile: {
    kind: "boutique",
    features: { stock: true, variants: true, barcode: true },
    words: {
      home: "Ventes",
      catalogue: "Catalogue",
      counter: "Vente",
      newSale: "Nouvelle vente",
      pending: "Ventes en attente",
      shiftOpen: "Ouvrir la caisse",
      shiftOpened: "Caisse ouverte",
      shiftClose: "Clôturer la caisse",
      variant: "formats",
    },
  },
}

export const SHOP_ID = "shop_1"

/**
 * `more` is spread last and only at the top level: giving a `shop` there replaces id and name
 * together.
 */
export const bootOf = (establishment: Establishment, more: Partial<BootRecord> = {}): BootRecord => ({
  establishment,
  operator: "Camille Martin",
  shop: { id: SHOP_ID, name: establishment.name ?? "" },
  ...more,
})
