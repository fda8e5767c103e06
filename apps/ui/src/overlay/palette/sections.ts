/*
 * Builds the list of the command bar for a text. paletteSections trims it and picks one of three
 * ways: the usual sections for no text, the address followed by those when it is the active tab's
 * own, and a search for anything else. In a search, page sections carry their best score until the
 * commands have been placed among them, and then the scores are dropped. The completion comes from
 * the caller, which knows whether one may be offered.
 */
import {
  type ArchivedTab,
  activeTabOf,
  type BrowserState,
  type History,
  type HistoryEntry,
  resolveInput,
  searchUrl,
  type Tab,
} from "@ferrune/protocol"
import { bestEntries, type Ranked, rankByScore } from "../search/index.ts"
import { mayComeFirst, type OfferedAction, scoreAction, suggestedActions } from "./actions.ts"
import { type Completion, inlineCompletion } from "./completion.ts"
import { asksForMaker, searchMakerApps } from "./maker-apps.ts"
import { scoreMod } from "./mod-results.ts"
import type { PaletteResult, PaletteSection } from "./result.ts"
import { type Scope, scopeOf } from "./scope.ts"

const MOST = { tabs: 6, archive: 4, history: 6, commands: 8 }

/**
 * The score is that of the section's best item, and serves only to place the commands.
 */
type Found = { readonly section: PaletteSection; readonly score: number }

/** A result that stays the same object from key to key isn't drawn again. */
const kept = <Item extends object>(make: (item: Item) => PaletteResult) => {
  // Keyed by the item's identity and held weakly: a tab replaced by a new object gets a new result
  // even if nothing in it changed, and results of dropped items can be collected.
  const made = new WeakMap<Item, PaletteResult>()
  return (item: Item): PaletteResult => {
    const result = made.get(item) ?? make(item)
    made.set(item, result)
    return result
  }
}

const switchTab = kept((tab: Tab) => ({ _tag: "SwitchTab", tab }))
const restoreTab = kept((tab: ArchivedTab) => ({ _tag: "RestoreTab", tab }))
const openHistory = kept((entry: HistoryEntry) => ({ _tag: "OpenHistory", entry }))
const runAction = kept(({ action, title }: OfferedAction) => ({ _tag: "RunAction", action, title }))

const section = (title: string, items: ReadonlyArray<PaletteResult>): ReadonlyArray<PaletteSection> =>
  items.length === 0 ? [] : [{ title, items }]

const found = <Item>(
  title: string,
  ranked: ReadonlyArray<Ranked<Item>>,
  result: (item: Item) => PaletteResult,
): ReadonlyArray<Found> => {
  // The ranking has to come best first, since the first item's score stands for the whole section.
  // An empty ranking gives no section, so none is listed without rows.
  const [best] = ranked
  return best === undefined
    ? []
    : [{ section: { title, items: ranked.map(({ item }) => result(item)) }, score: best.score }]
}

/**
 * Cut after ranking, so that the weakest are dropped. Mods share the number for commands but are
 * counted apart from them.
 */
const rankMods = ({ mods }: Scope, query: string) =>
  rankByScore(mods, (mod) => scoreMod(query, mod)).slice(0, MOST.commands)

/**
 * This order is kept in the list: the sections aren't sorted by score among themselves.
 */
const rankPages = (scope: Scope, query: string): ReadonlyArray<Found> => [
  ...found("Vesk mods", rankMods(scope, query), (mod) => mod),
  ...found("Open Tabs", bestEntries(query, scope.tabs, MOST.tabs), switchTab),
  ...found("Archive", bestEntries(query, scope.archived, MOST.archive), restoreTab),
  ...found("History", bestEntries(query, scope.visited, MOST.history), openHistory),
]

const usualSections = ({ tabs, actions }: Scope): ReadonlyArray<PaletteSection> => [
  ...section("Open Tabs", tabs.slice(0, MOST.tabs).map(switchTab)),
  ...section("Suggestions", suggestedActions(actions).map(runAction)),
]

/** What the text itself stands for, after what it would be completed to. */
const typedSection = (target: PaletteResult, completion: Completion | null): PaletteSection =>
  completion === null
    ? { title: target._tag === "Search" ? "Search" : "Go to", items: [target] }
    : { title: "Go to", items: [{ _tag: "Go", input: completion.text, url: completion.url }, target] }

const targetOf = (query: string, { searchEngine }: BrowserState): PaletteResult => {
  const url = resolveInput(query, searchEngine)
  return url === searchUrl(searchEngine, query) ? { _tag: "Search", input: query } : { _tag: "Go", input: query, url }
}

const makerSection = (query: string): ReadonlyArray<PaletteSection> =>
  section(
    "Ferrune",
    searchMakerApps(query).map(({ title, url, icon }) => ({ _tag: "FerruneApp", title, url, icon })),
  )

const foundSections = (scope: Scope, query: string, completion: Completion | null): ReadonlyArray<PaletteSection> => {
  const target = targetOf(query, scope.state)
  const typed = typedSection(target, completion)
  const maker = makerSection(query)
  const pages = rankPages(scope, query)
  const actions = rankByScore(scope.actions, (action) => scoreAction(query, action))
  const commands = section(
    "Commands",
    actions.slice(0, MOST.commands).map(({ item }) => runAction(item)),
  )
  const best = actions[0]

  // Commands lead only if the text can't be an address or the start of a known one. A null
  // completion doesn't settle that, as it is also null right after a deletion, so the last check
  // asks again: "rel" with relay.example in the history then still doesn't put Reload first.
  const meansAction =
    best !== undefined &&
    target._tag === "Search" &&
    completion === null &&
    mayComeFirst(query, best.item) &&
    inlineCompletion(scope.history, scope.state.tabs, query) === null
  if (meansAction) return [...commands, typed, ...maker, ...pages.map(({ section }) => section)]

  // A page that ties with the best command stays above it. Without any command, each page counts
  // as stronger.
  const isStronger = ({ score }: Found) => score >= (best?.score ?? Number.NEGATIVE_INFINITY)
  // The first weaker section decides, whatever follows it: with pages at 9, 4 and 7 and the best
  // command at 5, the commands go in between 9 and 4.
  const weaker = pages.findIndex((page) => !isStronger(page))
  const sections = pages.map(({ section }) => section)
  // When no page is weaker, or there are no pages, the commands go at the end. They are inserted
  // as a whole section, or not at all if none matched.
  const listed = sections.toSpliced(weaker === -1 ? pages.length : weaker, 0, ...commands)
  // The maker's apps are listed either way; starting the text with their name only moves them up
  // from the end.
  return asksForMaker(query) ? [typed, ...maker, ...listed] : [typed, ...listed, ...maker]
}

/** Everything that the command bar offers for a text, in the order in which it is listed. */
export const paletteSections = (
  state: BrowserState,
  history: History,
  text: string,
  completion: Completion | null,
): ReadonlyArray<PaletteSection> => {
  // Only the search uses the trimmed text; the completion was made from the text as typed and is
  // passed on unchanged.
  const query = text.trim()
  const scope = scopeOf(state, history)
  if (query === "") return usualSections(scope)
  // Without an active tab this compares with undefined, so the text is searched.
  if (query !== activeTabOf(state)?.url) return foundSections(scope, query, completion)
  return [{ title: "Go to", items: [{ _tag: "Go", input: query, url: query }] }, ...usualSections(scope)]
}
