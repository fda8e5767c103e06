import type { Glyph } from "@ferrune/interface/kit"
import { type AppIconId, apps, makerAddresses, managePage } from "@ferrune/protocol"

export type MakerLink = {
  readonly title: string
  readonly detail: string
  readonly url: string
  /** Of an app with a picture of its own. */
  readonly icon?: AppIconId
  readonly glyph?: Glyph
}

/** A build that doesn't know an address offers no way there. */
const known = <Entry extends { readonly url: string }>(entries: ReadonlyArray<Entry>) =>
  entries.filter(({ url }) => url !== "")

export const makerApps = known(apps)

/** The most used sections of the management app. */
export const managePins = known([
  { glyph: "space", title: "Clients", detail: "CRM et contacts", url: managePage("/manage/crm/contacts/clients") },
  {
    glyph: "archive",
    title: "Factures",
    detail: "Comptabilité et règlements",
    url: managePage("/manage/accounting/invoicing/invoices"),
  },
  { glyph: "folder", title: "Projets", detail: "Suivi des projets", url: managePage("/manage/crm/projects") },
  { glyph: "chat", title: "Messages", detail: "Discussions et équipe", url: managePage("/manage/chat") },
  { glyph: "globe", title: "Hébergement", detail: "Infrastructure", url: managePage("/manage/infrastructure") },
  {
    glyph: "brush",
    title: "Éditeur de site",
    detail: "Création et publication",
    url: managePage("/api/manage/designer-sso?app=designer&next=/"),
  },
  {
    glyph: "search",
    title: "SEO",
    detail: "Référencement",
    url: managePage("/api/manage/designer-sso?app=seo&next=/app"),
  },
] as const satisfies ReadonlyArray<MakerLink>)

/** Pinned by their titles, so no two may share one. */
export const pinnableApps: ReadonlyArray<MakerLink> = [...makerApps, ...managePins]

const FIRST_PINS = ["Manage", "Mail Designer", "Clients", "Factures", "Projets"]

const keyOf = (profile: string) => `ferrune.pins.${profile}`

export const pinnedTitles = (
  memory: Readonly<Partial<Record<string, string>>>,
  profile: string,
): ReadonlyArray<string> => memory[keyOf(profile)]?.split("|") ?? FIRST_PINS

export const pinsChange = (profile: string, titles: ReadonlyArray<string>) => ({ [keyOf(profile)]: titles.join("|") })

export const [appsPageLink] = known([{ title: "Toutes les applications", url: makerAddresses.appsPage }])
