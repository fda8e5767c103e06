/*
 * Builds the commands that the field can offer and picks those that fit a query. An entry is plain
 * data, a label, hidden keywords and a deed, and nothing is carried out here. A blank query gives
 * a few fixed groups with the pinned apps; anything else gives one untitled group from found,
 * which filters the full list and adds search fallbacks. Site and tab entries depend on the place,
 * memory and known row passed in, so the list is built anew for each call.
 */
import { manageOrigin, managePage } from "@ferrune/protocol"
import { otherEnvironmentUrl } from "../domains/addresses.ts"
import { siteDomains } from "../domains/site-domains.ts"
import { type MakerLink, pinnableApps, pinnedTitles } from "../maker-links.ts"
import type { Memory } from "../memory.ts"
import type { PanelArgs, PanelName } from "../panel/model.ts"
import type { PlaceTab } from "../place.ts"
import { matchesQuery, normalizeText, workspaceQuery } from "./text-match.ts"

/**
 * A closed set: the command field switches over every tag, so a new kind fails to compile there
 * until it is handled.
 */
export type Deed =
  | { readonly _tag: "Panel"; readonly name: PanelName; readonly text?: string }
  | { readonly _tag: "Open"; readonly url: string }
  | { readonly _tag: "Assistant"; readonly op: "Import" | "Passwords" | "Focus"; readonly text?: string }
  | { readonly _tag: "Profiles" }

/**
 * keywords take part in matching but aren't shown, which lets an English word find a French label.
 */
export type Entry = { readonly label: string; readonly keywords: string; readonly deed: Deed }
export type Group = { readonly title: string; readonly entries: ReadonlyArray<Entry> }

const panel = (label: string, keywords: string, name: PanelName, text = ""): Entry => ({
  label,
  keywords,
  deed: { _tag: "Panel", name, text },
})
/** A tool of the page workshop is known by its title. */
const tool = (label: string, keywords: string) => panel(label, keywords, "Agency", label)
const opening = (label: string, keywords: string, url: string): Entry => ({
  label,
  keywords,
  deed: { _tag: "Open", url },
})

type Around = Pick<PanelArgs, "place" | "memory" | "known">

/** Where no domain is named yet, the client's panel asks for it. */
const openingOr = (label: string, keywords: string, url: string) =>
  url === "" ? panel(label, keywords, "Client") : opening(label, keywords, url)

const siteEntries = ({ place, memory, known }: Around): ReadonlyArray<Entry> => {
  const domains = siteDomains(memory, place, known)
  const { production, staging } = domains
  const onStaging = staging && (otherEnvironmentUrl(place.url, domains) || `${staging}/`)
  return [
    openingOr("Préproduction", "staging test", onStaging),
    openingOr("WordPress", "admin administration wp", production && `${production}/wp-admin/`),
  ]
}

/**
 * Shared between the first groups and the full list, so that a command reads and acts the same in
 * both.
 */
const ASSISTANT = panel("Assistant Ferrune", "ai copilot resume", "Ask")
const CLIENT = panel("Client", "espace client", "Client")
const WORKSHOP = panel("Atelier", "atelier outils de page", "Agency")
const TOOLS: ReadonlyArray<Entry> = [
  panel("Recherche Ferrune", "rechercher documents", "Search"),
  panel("Applications", "installer catalogue quarn favoris", "Pins"),
  panel("TVA, marge et ROI", "calculatrice", "Vat"),
  panel("Outils du navigateur", "memory sleep settings personnalisation theme dashboard", "Desk"),
  { label: "Profils et synchronisation", keywords: "dropbox sync", deed: { _tag: "Profiles" } },
]

/**
 * Worked out once when the module loads. Without a manage origin these commands are left out
 * altogether.
 */
const managementEntries =
  manageOrigin === ""
    ? []
    : [
        opening(
          "Factures en retard",
          "unpaid invoices impayees overdue",
          managePage("/manage/accounting/invoicing/invoices?status=OVERDUE"),
        ),
        opening("Projets actifs", "active projects", managePage("/manage/crm/projects?status=ACTIVE")),
      ]

const appEntry = ({ title, detail, url }: MakerLink): Entry => opening(title, detail, url)

/**
 * The label falls back to the address for a tab without a title; the deed carries the tab's id,
 * because two tabs may share a title or an address.
 */
const tabEntry = ({ id, title, url }: PlaceTab): Entry => ({
  label: title || url,
  keywords: "onglet tab",
  deed: { _tag: "Assistant", op: "Focus", text: id },
})

/**
 * The order here is the order of the results: matching only filters and gives no rank. Open tabs
 * come last.
 */
const allEntries = (around: Around): ReadonlyArray<Entry> => [
  tool("Audit de la page", "audit website site seo analyse"),
  tool("Créer une demande", "support ticket"),
  tool("Capturer et annoter", "screenshot share capture"),
  ...managementEntries,
  ...siteEntries(around),
  tool("Comparer deux pages", "compare tabs"),
  tool("Console de la page", "logs errors debug erreurs"),
  panel("Zint · trois écrans", "responsive preview quarn", "Agency", "Zint"),
  tool("Mode lecture", "reader reading article"),
  tool("Traduire un extrait", "translate traduction"),
  tool("Surveiller le texte", "watch monitor changes"),
  tool("Rapport client", "report accessibilite accessibility"),
  panel("Mes espaces", "client sites workspace", "Sites"),
  panel("Reprendre la session", "client sauvegarde backup restore", "Client"),
  ASSISTANT,
  CLIENT,
  WORKSHOP,
  ...TOOLS,
  {
    label: "Importer depuis Chromium",
    keywords: "bookmarks history chrome favoris historique",
    deed: { _tag: "Assistant", op: "Import" },
  },
  {
    label: "Gestionnaires de mots de passe",
    keywords: "1password bitwarden password manager",
    deed: { _tag: "Assistant", op: "Passwords" },
  },
  ...pinnableApps.map(appEntry),
  ...around.place.tabs.map(tabEntry),
]

const firstGroups = (memory: Memory, profile: string): ReadonlyArray<Group> => {
  // Pins only select; the order shown is that of pinnableApps, whatever order they were pinned in.
  const pinned = pinnedTitles(memory, profile)
  return [
    { title: "", entries: [ASSISTANT, CLIENT, WORKSHOP] },
    { title: "Épinglés", entries: pinnableApps.filter(({ title }) => pinned.includes(title)).map(appEntry) },
    { title: "Outils", entries: TOOLS },
  ]
}

const found = (query: string, around: Around): ReadonlyArray<Entry> => {
  // Label and keywords are matched as one text, so one word of the query may be found in the label
  // and another in the keywords.
  const matching = allEntries(around).filter(({ label, keywords }) => matchesQuery(query, `${label} ${keywords}`))
  // Many entries contain "client", but only the one whose whole label equals it, apart from case
  // and accents, is moved to the front.
  const named = matching.find(({ label }) => normalizeText(label) === normalizeText(query))
  // Compared by identity, so another entry with the same label isn't lost.
  const commands = named === undefined ? matching : [named, ...matching.filter((entry) => entry !== named)]
  // A single character is too little for a workspace name or a document search, so only matching
  // commands are offered.
  if (query.length < 2) return commands
  // "ouvrir le site Mistral" loses its leading verb and the word "site", which leaves "le
  // Mistral". A query with nothing to strip gives the empty text and no workspace entry.
  const space = workspaceQuery(query)
  return [
    ...commands,
    ...(space === "" ? [] : [panel(`Espace · ${space}`, "", "Sites", space)]),
    panel(`Rechercher · ${query}`, "", "Search", query),
  ]
}

/** What the command field offers, in groups that are never empty. */
export const commandGroups = (typed: string, around: Around): ReadonlyArray<Group> => {
  const query = typed.trim()
  const groups =
    query === "" ? firstGroups(around.memory, around.place.profile) : [{ title: "", entries: found(query, around) }]
  // Drops the pinned group when there are no pins. A single character that matches nothing leaves
  // no group at all.
  return groups.filter(({ entries }) => entries.length > 0)
}
