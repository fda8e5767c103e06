/*
 * Builds fixed lists of titled links once, when the module loads. Each list goes through `known`,
 * so readers meet no entry with an empty address, but must expect a list to be empty.
 */
import type { Glyph } from "@ferrune/interface/kit"
import { apps, makerAddresses, managePage } from "@ferrune/protocol"

type Link = { readonly title: string; readonly url: string }

/** A build that doesn't know an address offers no way there. */
const known = <Entry extends Link>(entries: ReadonlyArray<Entry>) => entries.filter(({ url }) => url !== "")

export const makerApps = known(apps)

export const managePins = known<Link & { readonly glyph: Glyph }>([
  { glyph: "space", title: "Clients", url: managePage("/manage/crm/contacts/clients") },
  { glyph: "archive", title: "Factures", url: managePage("/manage/accounting/invoicing/invoices") },
  { glyph: "folder", title: "Projets", url: managePage("/manage/crm/projects") },
  { glyph: "chat", title: "Messages", url: managePage("/manage/chat") },
])

/**
 * Taking the first of a list that may be empty leaves this undefined when the address isn't known,
 * so check it before use.
 */
export const [appsPageLink] = known([{ title: "Toutes les applications", url: makerAddresses.appsPage }])
