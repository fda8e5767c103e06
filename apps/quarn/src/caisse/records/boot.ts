/*
 * Describes the data that the till receives at its start: the shop and its people, the catalogue,
 * the register's state and the settings of options. `BootRecord` is the root from which the other
 * types are reached. Nearly all of it is optional, and some fields may also be null, so readers
 * have to cope with either. Fields typed `unknown` must be checked before use.
 */
import type { Category, Formula, Item } from "./catalogue.ts"
import type { Floor } from "./floor.ts"
import type { RegisterState } from "./register-state.ts"

/** What the till starts from: the JSON text of the element `pos-boot`. */
export interface BootRecord {
  readonly establishment?: Establishment | null
  readonly noShop?: boolean
  readonly operator?: string
  readonly shop?: { readonly id: string; readonly name?: string; readonly city?: string; readonly slug?: string } | null
  readonly shops?: ReadonlyArray<ShopChoice>
  readonly team?: ReadonlyArray<TeamMember>
  readonly staff?: StaffMember | null
  /**
   * The same type as the register's view later on, so the till has tickets and tables to show
   * before any reply arrives.
   */
  readonly state?: RegisterState
  readonly perms?: Readonly<Record<string, ReadonlyArray<string>>>
  readonly methods?: Readonly<Record<string, PaymentMethod>>
  readonly loyalty?: LoyaltyRecord
  readonly kindShort?: Readonly<Record<string, string>>
  /**
   * An id that isn't listed gives undefined at run time, which is not the same as a stock of 0.
   */
  readonly stock?: Readonly<Record<string, number>> | null
  readonly reserved?: Readonly<Record<string, number>> | null
  readonly catalogueManage?: boolean
  readonly ext?: BootOptions
}

/**
 * `Sale` rows aside, the head and foot of a receipt use fields of these names; a missing `siret`
 * or `vatNumber` leaves its label printed with nothing after it.
 */
export interface Establishment {
  readonly name?: string
  readonly tagline?: string
  readonly address?: string
  readonly siret?: string
  readonly vatNumber?: string
  readonly serviceLabel?: string
  readonly kind?: string
  readonly posDefaultView?: string
  readonly defaultCovers?: number
  readonly payReprise?: boolean
  readonly categories?: ReadonlyArray<Category>
  readonly menu?: ReadonlyArray<Item>
  readonly floor?: Floor
  readonly profile?: Profile
  readonly formulas?: ReadonlyArray<Formula>
  readonly happy?: unknown
}

export interface Profile {
  readonly kind?: string
  readonly label?: string
  readonly hint?: string
  /**
   * Switches by name. A name that is absent reads as undefined and so counts as off in a plain
   * condition.
   */
  readonly features?: Readonly<Record<string, boolean>>
  readonly words?: Readonly<Record<string, string>>
  /**
   * Only `vat` has a known type; other defaults may have any name and come as `unknown`.
   */
  readonly defaults?: { readonly vat?: number; readonly [name: string]: unknown }
}

/**
 * Not exported: other modules reach this shape through `BootRecord["shops"]`.
 */
interface ShopChoice {
  readonly id: string
  readonly name: string
  readonly city?: string
  readonly label?: string
  readonly kind?: string
}

export interface TeamMember {
  readonly id: string
  readonly name: string
  readonly role?: string
  /**
   * Tells only that a PIN exists; the record has no field for the PIN itself.
   */
  readonly hasPin?: boolean
}

/** Who is signed in at the till. `session` binds the sign-in to the terminal: staff can't switch then. */
export interface StaffMember {
  readonly name: string
  readonly role?: string
  readonly session?: unknown
}

/** `ic` is a line drawing: path data separated by "|". */
export interface PaymentMethod {
  readonly lbl?: string
  readonly ic?: string
  readonly offer?: boolean
}

export interface LoyaltyRecord {
  readonly enabled?: boolean
  readonly pointsPerEur?: number
  readonly pointValueEur?: number
  /**
   * Plain numbers, unlike the `LoyaltyTier` of a client, which has an id, a name and a colour.
   */
  readonly tiers?: ReadonlyArray<number>
  readonly voucher?: unknown
}

/** Settings of the add-ons and options. */
export interface BootOptions {
  readonly quick?: ReadonlyArray<QuickEntry>
  readonly layout?: Readonly<Record<string, unknown>>
  readonly modules?: ModuleRules
  readonly tillopt?: TillOptions
  readonly pricing?: PricingSettings
  readonly offline?: { readonly real?: boolean; readonly why?: string }
  /**
   * Lets an add-on bring settings under a name of its own. A misspelt name therefore compiles too,
   * and shows up only as `unknown`.
   */
  readonly [name: string]: unknown
}

export interface QuickEntry {
  readonly id: string
  readonly href: string
  readonly label: string
  readonly icon?: string
  readonly count?: number
  readonly alert?: boolean
  readonly hint?: string
}

export type ModuleAccess = "hidden" | "read" | "modify"

export interface ModuleRules {
  /**
   * Two levels of keys lead to an access level, and either lookup can come back empty.
   */
  readonly roles?: Readonly<Record<string, Readonly<Record<string, ModuleAccess>>>>
  /**
   * Any string is allowed here, so the compiler doesn't hold it to the three values of
   * `ModuleAccess`.
   */
  readonly anon?: string
  readonly hrefs?: Readonly<Record<string, string>>
}

interface TillOptions {
  /**
   * Only these four names are accepted as keys, and any of them may be missing.
   */
  readonly tabs?: Readonly<Partial<Record<"home" | "order" | "pay" | "waiting", string>>>
  readonly web?: { readonly href?: string; readonly label?: string }
  readonly chequeDays?: ReadonlyArray<number>
  readonly clearWaiting?: boolean
}

export interface PricingSettings {
  readonly lists?: ReadonlyArray<PriceList>
  readonly caps?: ReadonlyArray<PriceCap>
}

/**
 * A list can carry single `prices`, one percentage `pct`, or both; the type doesn't force a
 * choice, and `mode` is an open string.
 */
export interface PriceList {
  readonly name?: string
  readonly mode?: string
  readonly auto?: boolean
  readonly needsClient?: boolean
  readonly win?: unknown
  readonly from?: string
  readonly to?: string
  readonly prices?: Readonly<Record<string, number>>
  readonly pct?: number
  readonly scope?: {
    readonly all?: boolean
    readonly brands?: ReadonlyArray<string>
    readonly seasons?: ReadonlyArray<string>
    readonly units?: ReadonlyArray<string>
    readonly catIds?: ReadonlyArray<string>
    readonly tag?: string
  }
}

/**
 * Without `maxPct` the entry states no limit, which differs from a limit of 0.
 */
export interface PriceCap {
  readonly maxPct?: number
  readonly catIds?: ReadonlyArray<string>
  readonly units?: ReadonlyArray<string>
  readonly except?: ReadonlyArray<string>
}
