/*
 * Assembles the boot record of a fictitious bakery from constants; only the items come from
 * another module. Categories, items and profile all end up under `establishment`, while `state`
 * starts without a ticket, table, shift or sale. `LocalTraining` boots its first till from this
 * record, and a till can't be started from it once `state` is taken away.
 */
import type { BootRecord, Profile } from "../records/boot.ts"
import type { Category } from "../records/catalogue.ts"
import { DEMO_ITEMS } from "./demo-items.ts"

const NAME = "Le Fournil du Parvis"

/**
 * `vat` is a fraction, so 0.055 means 5.5 %. Each category carries a single rate, which is why
 * cider at 0.2 can't sit among the other drinks at 0.055.
 */
const CATEGORIES: ReadonlyArray<Category> = [
  { id: "pains", name: "Pains", icon: "🥖", course: "main", vat: 0.055 },
  { id: "viennoiseries", name: "Viennoiseries", icon: "🥐", course: "main", vat: 0.055 },
  { id: "patisseries", name: "Pâtisseries", icon: "🍰", course: "main", vat: 0.055 },
  { id: "snacking", name: "Sandwichs et salé", icon: "🥪", course: "main", vat: 0.1 },
  { id: "epicerie", name: "Épicerie", icon: "🍪", course: "main", vat: 0.055 },
  { id: "boissons", name: "Boissons", icon: "🥤", course: "main", vat: 0.055 },
  { id: "cidres", name: "Cidres", icon: "🍎", course: "main", vat: 0.2 },
]

const ON = ["vouchers", "barcode", "stock", "onlineShop", "kiosk", "giftVouchers", "promoCodes", "customerAccounts"]

/**
 * Each name gets an explicit `false` in `features` rather than being absent. Were a name in both
 * lists, this one would win, because its pairs come later in `Object.fromEntries`.
 */
const OFF = [
  ...["floor", "covers", "kitchen", "courses", "seats", "tips", "onlineMenu", "variants", "recipes", "ticketing"],
  ...["slots", "seating", "onlineTickets", "accessControl", "passes", "partnerPasses", "groups", "consignment"],
  ...["regie", "attendance", "crm", "org", "artotheque", "espaces", "courts", "memberships"],
]

const PROFILE: Profile = {
  kind: "alimentaire",
  label: "Commerce alimentaire",
  hint: "Boulangerie, épicerie, vente à emporter.",
  features: Object.fromEntries([...ON.map((name) => [name, true]), ...OFF.map((name) => [name, false])]),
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
    itemPlaceholder: "Croissant au beurre",
    catPlaceholder: "Viennoiseries",
  },
  defaults: { vat: 0.055, catIcon: "🛒", serviceLabel: "Prix TTC, TVA incluse", view: "counter", demoCarte: false },
}

/** A fictitious bakery that opens on a counter sale. */
export const DemoEstablishment: BootRecord = {
  shop: { id: "shop_parvis", name: NAME, city: "Saumur" },
  operator: "Visiteur démo",
  establishment: {
    name: NAME,
    kind: "alimentaire",
    posDefaultView: "counter",
    floor: { tables: [], sections: [] },
    categories: CATEGORIES,
    menu: DEMO_ITEMS,
    profile: PROFILE,
  },
  state: { training: true, demo: "shared", tickets: {}, tables: {}, shift: null, sales: [], summary: {} },
  team: [],
}
