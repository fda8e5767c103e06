/*
 * Turns the facts of a Day into the dashboard's cards and greeting. Each card name has one
 * function in ENTRIES that computes its links from the Day alone; cardEntries stands before them
 * and cuts the choice down after a sign-in has run out. fullCards puts each result through known
 * and drops the cards left without entries.
 */
import { managePage, type RadedPreferences } from "@ferrune/protocol"
import type { OverviewRow } from "../client/overview.ts"
import { type directoryOf, switchUrl } from "../directory.ts"
import type { PanelWish } from "../events.ts"
import { known } from "../maker-links.ts"
import { localServer } from "../workshop/live-preview.tsx"

export type CardName = RadedPreferences["widgets"][number]

/**
 * The order of this list is the order in which fullCards returns the cards.
 */
const CARDS: ReadonlyArray<{ readonly name: CardName; readonly title: string; readonly hue: number }> = [
  { name: "priority", title: "Aujourd’hui", hue: 30 },
  { name: "work", title: "Suivi client", hue: 155 },
  { name: "projects", title: "Espaces récents", hue: 255 },
  { name: "local", title: "Développement", hue: 310 },
]

/**
 * An entry leads either to an address or to a panel, and only a panel may carry a text.
 */
export type CardEntry = { readonly label: string } & (
  | { readonly url: string }
  | { readonly panel: PanelWish["name"]; readonly text?: string }
)

type Directory = NonNullable<ReturnType<typeof directoryOf>>

export type Day = {
  readonly scope: string
  readonly signedIn: boolean
  /** Set while a sign-in has just run out: then there is one way on, and nothing else. */
  readonly signedOut: boolean
  /** The signed-in person's directory; "Failed" when it can't be had. */
  readonly directory: Directory | "Failed" | null
  readonly overview: ReadonlyArray<OverviewRow>
  readonly ports: ReadonlyArray<string>
  readonly recent: ReadonlyArray<string>
}

const MOST_MEETINGS = 2
const MOST_SPACES = 3
const MOST_PORTS = 3

const calendar = managePage("/manage/crm/calendar?view=day")
const tasksPage = managePage("/manage/crm/tasks")
const AGENDA: CardEntry = { label: "Agenda du jour", url: calendar }
const SPACES: CardEntry = { label: "Mes espaces", panel: "Sites" }

const today = ({ directory }: Day): ReadonlyArray<CardEntry> => {
  // A missing directory and a failed one look alike here: no meetings and an unknown number of
  // tasks.
  const { meetings, tasks } = directory === null || directory === "Failed" ? { meetings: [], tasks: null } : directory
  const shown = meetings.slice(0, MOST_MEETINGS).map((label) => ({ label, url: calendar }))
  // Compared with null so that 0 tasks still reads "Tâches du jour · 0"; only an unknown number
  // gives the bare label.
  const label = tasks === null ? "Tâches" : `Tâches du jour · ${tasks}`
  // The general agenda link appears only when there is no meeting to show, so the card keeps a way
  // to the calendar.
  return [...(shown.length === 0 ? [AGENDA] : shown), { label, url: tasksPage }]
}

const SIGN_IN: CardEntry = { label: "Connexion Manage", url: managePage("/manage/sites") }

/**
 * Rows whose address asks for status=SENT are left out, as those invoices need no work. A count of
 * 2 is written after the title; an unknown one becomes an arrow.
 */
const client = ({ scope, signedIn, overview }: Day): ReadonlyArray<CardEntry> => [
  scope === "" ? { label: "Sélectionner un espace", panel: "Sites" } : { label: "Ouvrir le client", panel: "Client" },
  ...(signedIn ? [] : [SIGN_IN]),
  ...overview
    .filter(({ url }) => !url.includes("status=SENT"))
    .map(({ title, url, count }) => ({ label: count === null ? `${title} ↗` : `${title} · ${count}`, url })),
]

const spaces = ({ directory, recent }: Day): ReadonlyArray<CardEntry> => {
  // A failure gets its own entry, whereas a directory that is null just yields the general link.
  if (directory === "Failed") return [SPACES, { label: "Vérifier la connexion", panel: "Sites" }]
  // The rank is the position in recent; a space that isn't there ranks after those that are. With
  // recent "d", "b" the spaces a to d get 2, 1, 2, 0.
  const place = (key: string) => (recent.includes(key) ? recent.indexOf(key) : recent.length)
  // toSorted leaves the directory's own array alone, and being stable it keeps equal ranks in
  // directory order: d, b, a, c. The cut to three below then drops c.
  const latest = (directory?.spaces ?? []).toSorted((one, other) => place(one.key) - place(other.key))
  return [
    SPACES,
    ...latest.slice(0, MOST_SPACES).map(({ key, name, host }) => ({ label: host || name, url: switchUrl(key) })),
  ]
}

const development = ({ ports }: Day): ReadonlyArray<CardEntry> => [
  { label: "Zint · aperçus", panel: "Agency", text: "Zint" },
  { label: "Catalogue Quarn", panel: "Pins" },
  ...ports.slice(0, MOST_PORTS).map((port) => ({ label: `Serveur · ${port}`, url: localServer(port) })),
]

/**
 * The Record type demands a function for each card name, so a new widget can't be forgotten here.
 */
const ENTRIES: Readonly<Record<CardName, (day: Day) => ReadonlyArray<CardEntry>>> = {
  priority: today,
  work: client,
  projects: spaces,
  local: development,
}

export const cardEntries = (name: CardName, day: Day): ReadonlyArray<CardEntry> => {
  // The development card needs no sign-in and stays as it is. Of the others, only "work" keeps an
  // entry, the sign-in link, so that it appears once.
  if (!day.signedOut || name === "local") return ENTRIES[name](day)
  return name === "work" ? [SIGN_IN] : []
}

/** The cards that lead somewhere. */
export const fullCards = (day: Day) =>
  CARDS.map((card) => ({ ...card, entries: known(cardEntries(card.name, day)) })).filter(
    ({ entries }) => entries.length > 0,
  )

export const greeting = ({ directory }: Day): string => {
  // Splitting an empty name gives one empty string, which is falsy, so the greeting falls back
  // just as it does without a directory.
  const [first] = directory === null || directory === "Failed" ? [] : (directory.person?.name ?? "").split(/\s+/)
  return first ? `Bonjour ${first}` : "Vizer"
}
