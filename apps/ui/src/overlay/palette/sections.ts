import {
  type ArchivedTab,
  activeTabOf,
  type BrowserState,
  type History,
  type HistoryEntry,
  paletteModeOf,
  resolveInput,
  searchUrl,
  splitOf,
  type Tab,
} from "@ferrune/protocol"
import { type Ranked, rankByScore, scoreEntry } from "../search/index.ts"
import { mayComeFirst, type OfferedAction, offeredActions, scoreAction, suggestedActions } from "./actions.ts"
import { type Completion, inlineCompletion } from "./completion.ts"
import { asksForMaker, searchMakerApps } from "./maker-apps.ts"
import type { PaletteResult, PaletteSection } from "./result.ts"

const MOST = { tabs: 6, archive: 4, history: 6, commands: 8 }

type Found = { readonly section: PaletteSection; readonly score: number }

const switchTab = (tab: Tab): PaletteResult => ({ _tag: "SwitchTab", tab })
const restoreTab = (tab: ArchivedTab): PaletteResult => ({ _tag: "RestoreTab", tab })
const openHistory = (entry: HistoryEntry): PaletteResult => ({ _tag: "OpenHistory", entry })
const runAction = ({ action, title }: OfferedAction): PaletteResult => ({ _tag: "RunAction", action, title })

const section = (title: string, items: ReadonlyArray<PaletteResult>): ReadonlyArray<PaletteSection> =>
  items.length === 0 ? [] : [{ title, items }]

const found = <Item>(
  title: string,
  ranked: ReadonlyArray<Ranked<Item>>,
  most: number,
  result: (item: Item) => PaletteResult,
): ReadonlyArray<Found> => {
  const [best] = ranked
  if (best === undefined) return []
  return [{ section: { title, items: ranked.slice(0, most).map(({ item }) => result(item)) }, score: best.score }]
}

/** The open tabs that can be gone to, or join the split. */
const candidateTabs = (state: BrowserState, splitting: boolean): ReadonlyArray<Tab> => {
  if (!splitting) return state.tabs.filter(({ id }) => id !== state.activeTabId)
  const partners = splitOf(state.splits, state.activeTabId)?.tabs ?? [state.activeTabId]
  return state.tabs.filter(({ id, zone }) => zone !== "Favorite" && !partners.includes(id))
}

type Scope = {
  readonly state: BrowserState
  readonly history: History
  readonly splitting: boolean
  readonly tabs: ReadonlyArray<Tab>
  readonly actions: ReadonlyArray<OfferedAction>
}

/** What is open, was put away or was visited, each address once. */
const rankPages = ({ state, history, tabs, splitting }: Scope, query: string): ReadonlyArray<Found> => {
  const open = new Set(state.tabs.map(({ url }) => url))
  const archived = splitting ? [] : state.archive.tabs.filter(({ url }) => !open.has(url))
  const listed = new Set([...open, ...archived.map(({ url }) => url)])
  const score = (entry: Tab | ArchivedTab | HistoryEntry) => scoreEntry(query, entry)
  return [
    ...found("Open Tabs", rankByScore(tabs, score), MOST.tabs, switchTab),
    ...found("Archive", rankByScore(archived, score), MOST.archive, restoreTab),
    ...found(
      "History",
      rankByScore(history, (entry) => (listed.has(entry.url) ? null : score(entry))),
      MOST.history,
      openHistory,
    ),
  ]
}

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

  const meansAction =
    best !== undefined &&
    target._tag === "Search" &&
    completion === null &&
    mayComeFirst(query, best.item) &&
    inlineCompletion(scope.history, scope.state.tabs, query) === null
  if (meansAction) return [...commands, typed, ...maker, ...pages.map(({ section }) => section)]

  const isStronger = ({ score }: Found) => score >= (best?.score ?? Number.NEGATIVE_INFINITY)
  const weaker = pages.findIndex((page) => !isStronger(page))
  const sections = pages.map(({ section }) => section)
  const listed = sections.toSpliced(weaker === -1 ? pages.length : weaker, 0, ...commands)
  return asksForMaker(query) ? [typed, ...maker, ...listed] : [typed, ...listed, ...maker]
}

/** Everything that the command bar offers for a text, in the order in which it is listed. */
export const paletteSections = (
  state: BrowserState,
  history: History,
  text: string,
  completion: Completion | null,
): ReadonlyArray<PaletteSection> => {
  const query = text.trim()
  const splitting = paletteModeOf(state) === "Split"
  const tabs = candidateTabs(state, splitting)
  const scope: Scope = { state, history, splitting, tabs, actions: splitting ? [] : offeredActions(state) }
  if (query === "") return usualSections(scope)
  if (query !== activeTabOf(state)?.url) return foundSections(scope, query, completion)
  return [{ title: "Go to", items: [{ _tag: "Go", input: query, url: query }] }, ...usualSections(scope)]
}
