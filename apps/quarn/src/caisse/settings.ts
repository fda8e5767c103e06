/*
 * Turns the boot record, the establishment and the browser's environment into one read-only
 * object, filling in a default where the shop gives nothing usable. The way of selling is settled
 * first, because the retail flag found there decides whether price lists count, and the words come
 * before the tabs, which fall back on them. Catalogue and floor rows are kept twice, as lists in
 * their given order and as maps for lookup by id. The two flags about frames depend on the window
 * and not on the records alone.
 */
import type { TillEnvironment } from "./environment.ts"
import type { BootRecord, Establishment, LoyaltyRecord, PaymentMethod, PricingSettings } from "./records/boot.ts"
import type { Category, Item } from "./records/catalogue.ts"
import type { FloorTable } from "./records/floor.ts"
import { terminalOf } from "./rules/identifiers.ts"
import { type LoyaltySettings, loyaltySettings } from "./rules/loyalty.ts"
import { DEFAULT_PERMISSIONS } from "./rules/permissions.ts"

/**
 * Stands in only when the profile has no feature table at all. A profile's own table replaces it
 * whole, so a feature left out there is undefined and not true. Neither stock nor variants is
 * listed here, so a shop on these defaults isn't retail.
 */
const DEFAULT_FEATURES = {
  floor: true,
  covers: true,
  kitchen: true,
  courses: true,
  seats: true,
  tips: true,
  vouchers: true,
  onlineMenu: true,
}

/**
 * Its keys are also the list of words that exist: the type of the words and the loop in wordsOf
 * both come from it, so a word that a profile adds under another key is dropped.
 */
const DEFAULT_WORDS = {
  home: "Plan de salle",
  catalogue: "Carte",
  counter: "Comptoir",
  newSale: "Vente rapide / comptoir",
  pending: "Tables ouvertes",
  shiftOpen: "Ouvrir le service",
  shiftOpened: "Service ouvert",
  shiftClose: "Clôturer le service",
  variant: "options",
}

const CARD_ICON = "M4 5h16a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V7a2 2 0 0 1 2-2z|M2 10h20"

/**
 * Taken as a whole or not at all: a shop that sends its own table with cash in it gets none of
 * these added.
 */
const DEFAULT_METHODS: Readonly<Record<string, PaymentMethod>> = {
  cash: { lbl: "Espèces", ic: "M2 6h20v12H2z|M12 9.5a2.5 2.5 0 1 0 0 5a2.5 2.5 0 1 0 0-5z|M6 12h.01|M18 12h.01" },
  card: { lbl: "Carte", ic: CARD_ICON },
  mobile: { lbl: "Sans contact", ic: "M6 8.3a7.4 7.4 0 0 1 0 7.4|M9.5 6a11.8 11.8 0 0 1 0 12|M13 4a16 16 0 0 1 0 16" },
  voucher: {
    lbl: "Titres-resto",
    ic: "M2 9a3 3 0 0 1 0 6v2a2 2 0 0 0 2 2h16a2 2 0 0 0 2-2v-2a3 3 0 0 1 0-6V7a2 2 0 0 0-2-2H4a2 2 0 0 0-2 2z|M13 5v2|M13 11v2|M13 17v2",
  },
}

const DEFAULT_KINDS = { restaurant: "Restaurant", bar: "Bar", boutique: "Boutique", alimentaire: "Boulangerie" }

/** What the boot record means, with its defaults; it stays as it is while the till runs. */
export interface Settings {
  readonly boot: BootRecord
  readonly establishment: Establishment
  readonly operator: string
  /** "?shop=…", which goes behind every address of the register, or nothing. */
  readonly shopQuery: string
  /** What the shop's keys in the storage end in. */
  readonly shopKey: string
  readonly terminal: string
  readonly kind: string
  /**
   * True when the stock or the variants feature is exactly true.
   */
  readonly retail: boolean
  /**
   * Narrower than retail: the kind must be "boutique" as well.
   */
  readonly boutique: boolean
  readonly features: Readonly<Record<string, boolean>>
  readonly words: Readonly<Record<keyof typeof DEFAULT_WORDS, string>>
  readonly tabs: Readonly<Record<"home" | "order" | "pay" | "waiting", string>>
  /**
   * A fraction and not a percentage, 0.1 when the profile gives no rate.
   */
  readonly defaultVat: number
  readonly methods: Readonly<Record<string, PaymentMethod>>
  readonly loyalty: LoyaltySettings
  readonly permissions: Readonly<Record<string, ReadonlyArray<string>>>
  readonly kinds: Readonly<Record<string, string>>
  /**
   * Null unless the shop is retail and has at least one price list.
   */
  readonly pricing: PricingSettings | null
  readonly categories: ReadonlyArray<Category>
  readonly items: ReadonlyArray<Item>
  readonly tables: ReadonlyArray<FloorTable>
  readonly categoryOf: ReadonlyMap<string, Category>
  readonly itemOf: ReadonlyMap<string, Item>
  readonly tableOf: ReadonlyMap<string, FloorTable>
  /** The shared demo inside another page. */
  readonly embeddedDemo: boolean
  /** The maker's page for looking at a till, which doesn't ask staff to sign in. */
  readonly reviewFrame: boolean
}

/**
 * Null and arrays also have the type "object", so both are ruled out by hand. A list sent where a
 * table is expected therefore leads to the defaults.
 */
const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/**
 * If two rows share an id, the later one is found in the map, while the list still holds both.
 */
const byId = <Row extends { readonly id: string }>(rows: ReadonlyArray<Row>): ReadonlyMap<string, Row> =>
  new Map(rows.map((row) => [row.id, row]))

/** Every word of the default table, so that one that a profile leaves out reads as nothing. */
const wordsOf = (own: Readonly<Record<string, string>> | undefined): Settings["words"] => {
  // With no table the defaults apply, but a table with just home set to "Salle" gives "" for
  // catalogue, not "Carte".
  if (own === undefined) return DEFAULT_WORDS
  const names = Object.keys(DEFAULT_WORDS) as Array<keyof typeof DEFAULT_WORDS>
  return Object.fromEntries(names.map((name) => [name, own[name] ?? ""])) as Settings["words"]
}

/**
 * An empty tab name counts as missing. The home tab then takes the shop's own word for home, so a
 * shop that renames it there needn't name the tab too.
 */
const tabsOf = (boot: BootRecord, words: Settings["words"]): Settings["tabs"] => {
  const own = boot.ext?.tillopt?.tabs
  return {
    home: own?.home || words.home,
    order: own?.order || "Commande",
    pay: own?.pay || "Encaisser",
    waiting: own?.waiting || "Tickets en attente",
  }
}

/**
 * Comparing the two windows is allowed across origins, so this needs no try, unlike reading the
 * outer page's address.
 */
const isFramed = ({ window }: TillEnvironment): boolean => window.self !== window.top

const isReviewFrame = ({ window }: TillEnvironment): boolean => {
  try {
    const top = window.top as { readonly location?: { readonly pathname?: string } } | undefined
    // The first test keeps out a till that isn't framed, whatever its own path is.
    return window.self !== top && (top?.location?.pathname ?? "").startsWith("/ferrune-revue/")
  } catch {
    // A page of another origin keeps its address to itself.
    return false
  }
}

/** The shop's addresses and how the establishment sells. */
const wayOfSelling = (boot: BootRecord, establishment: Establishment) => {
  const { profile } = establishment
  const features: Readonly<Record<string, boolean>> = profile?.features ?? DEFAULT_FEATURES
  const kind = profile?.kind || establishment.kind || ""
  // Compared with true because a feature that the table leaves out is undefined.
  const retail = features.stock === true || features.variants === true
  const shop = boot.shop?.id
  return {
    features,
    kind,
    retail,
    boutique: retail && kind === "boutique",
    shopQuery: shop ? `?shop=${encodeURIComponent(shop)}` : "",
    shopKey: shop || "default",
    defaultVat: profile?.defaults?.vat || 0.1,
  }
}

/**
 * Each table is the shop's own or the default, never a mix. An empty permission table counts as
 * missing, whereas an empty table of kinds is kept.
 */
const ownTables = (boot: BootRecord, retail: boolean) => {
  const { methods, perms, kindShort, ext } = boot
  return {
    methods: isRecord(methods) && methods.cash !== undefined ? methods : DEFAULT_METHODS,
    permissions: isRecord(perms) && Object.keys(perms).length > 0 ? perms : DEFAULT_PERMISSIONS,
    kinds: isRecord(kindShort) ? kindShort : DEFAULT_KINDS,
    pricing: retail && ext?.pricing?.lists?.length ? ext.pricing : null,
    loyalty: loyaltySettings(boot.loyalty as LoyaltyRecord | undefined),
  }
}

export const settingsOf = (boot: BootRecord, establishment: Establishment, environment: TillEnvironment): Settings => {
  const selling = wayOfSelling(boot, establishment)
  const words = wordsOf(establishment.profile?.words)
  const categories = establishment.categories ?? []
  const items = establishment.menu ?? []
  const tables = establishment.floor?.tables ?? []
  // The parameter alone isn't enough: the flag below also needs the shared demo state and a real
  // frame, so opening the address with embed=1 in a tab of its own changes nothing.
  const embedded = new URLSearchParams(environment.location.search).get("embed") === "1"
  return {
    boot,
    establishment,
    ...selling,
    ...ownTables(boot, selling.retail),
    operator: boot.operator || "Caisse",
    terminal: terminalOf(environment),
    words,
    tabs: tabsOf(boot, words),
    categories,
    items,
    tables,
    categoryOf: byId(categories),
    itemOf: byId(items),
    tableOf: byId(tables),
    embeddedDemo: embedded && boot.state?.demo === "shared" && isFramed(environment),
    reviewFrame: isReviewFrame(environment),
  }
}
