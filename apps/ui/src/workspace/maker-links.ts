/*
 * Gathers the maker's apps and the sections of its management app into one list of links that can
 * be pinned, and keeps each profile's pins in memory. Links with an empty address are dropped by
 * `known` before they reach the lists. Pins are stored as titles joined by vertical bars, so
 * renaming an entry makes the pins saved under its old title point to nothing in the list.
 */
import type { Glyph } from "@ferrune/interface/kit"
import { type AppIconId, apps, type FerruneApp, makerAddresses, managePage } from "@ferrune/protocol"

/** A section of the management app. */
type ManagePin = {
  readonly title: string
  readonly detail: string
  readonly url: string
  /** Drawn in lists where everything has a picture. */
  readonly icon: AppIconId | "ecosystem"
  /**
   * Present on sections alone; a `FerruneApp` in `MakerLink` has it as undefined, so reading
   * `glyph` tells the two apart.
   */
  readonly glyph: Glyph
}

export type MakerLink = ManagePin | (FerruneApp & { readonly glyph?: undefined })

/** Without the ways to what this build knows no address of. */
export const known = <Entry extends object>(entries: ReadonlyArray<Entry>): ReadonlyArray<Entry> =>
  entries.filter((entry) => !("url" in entry) || entry.url !== "")

/**
 * Filtered once, when the module loads, as are the sections below.
 */
export const makerApps = known(apps)

/** The most used sections of the management app. */
export const managePins = known<ManagePin>([
  {
    icon: "support",
    glyph: "space",
    title: "Clients",
    detail: "CRM et contacts",
    url: managePage("/manage/crm/contacts/clients"),
  },
  {
    icon: "catalogue",
    glyph: "archive",
    title: "Factures",
    detail: "Comptabilité et règlements",
    url: managePage("/manage/accounting/invoicing/invoices"),
  },
  {
    icon: "dashboard",
    glyph: "folder",
    title: "Projets",
    detail: "Suivi des projets",
    url: managePage("/manage/crm/projects"),
  },
  {
    icon: "maildesigner",
    glyph: "chat",
    title: "Messages",
    detail: "Discussions et équipe",
    url: managePage("/manage/chat"),
  },
  {
    icon: "ecosystem",
    glyph: "globe",
    title: "Hébergement",
    detail: "Infrastructure",
    url: managePage("/manage/infrastructure"),
  },
  {
    icon: "design",
    glyph: "globe",
    title: "Éditeur de site",
    detail: "Création et publication",
    url: managePage("/api/manage/designer-sso?app=designer&next=/"),
  },
  {
    icon: "outils",
    glyph: "search",
    title: "SEO",
    detail: "Référencement",
    url: managePage("/api/manage/designer-sso?app=seo&next=/app"),
  },
])

/** Pinned by their titles, so no two may share one. */
export const pinnableApps: ReadonlyArray<MakerLink> = [...makerApps, ...managePins]

/**
 * These must match the titles of entries in `pinnableApps`; "Clients", "Factures" and "Projets"
 * are those of `managePins`.
 */
const FIRST_PINS = ["Manage", "Mail Designer", "Clients", "Factures", "Projets"]

const keyOf = (profile: string) => `ferrune.pins.${profile}`

/**
 * The first pins stand in just while the profile has no entry. Once every pin is taken out the
 * entry is an empty string, which reads as one empty title, so the first pins don't come back.
 */
export const pinnedTitles = (
  memory: Readonly<Partial<Record<string, string>>>,
  profile: string,
): ReadonlyArray<string> => memory[keyOf(profile)]?.split("|") ?? FIRST_PINS

/**
 * A title that holds a vertical bar would be read back as two.
 */
export const pinsChange = (profile: string, titles: ReadonlyArray<string>) => ({ [keyOf(profile)]: titles.join("|") })

/**
 * Undefined when the address is empty, since `known` then leaves nothing to take; callers must
 * allow for that.
 */
export const [appsPageLink] = known([{ title: "Toutes les applications", url: makerAddresses.appsPage }])

export const { zintGuide: zintGuideUrl } = makerAddresses
