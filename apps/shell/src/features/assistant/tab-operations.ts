/*
 * Lets the assistant arrange tabs, report their memory, put them to sleep and preview narrow
 * widths. Each operation works on the shown profile. Those that change what is shown by opening or
 * selecting tabs leave that to `afterwards`; the others act before they answer. Memory reports
 * first wait briefly for process ids, and then measure in one synchronous step.
 */
import type { AgencyRequest, TabId } from "@ferrune/protocol"
import { splitOf } from "@ferrune/protocol"
import { Effect, Schedule } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { TabRecord } from "../../core/state/records.ts"
import { live } from "../../core/tabs/browser-model.ts"
import { sharesOf } from "../../core/tabs/lifecycle.ts"
import { pairedLayout } from "../workspace/home/paired-layout.ts"
import type { Operations } from "./assistant.ts"
import { done, type Operation, type Outcome, refused } from "./outcome.ts"
import type { PageOperation } from "./shown-page.ts"

const LONGEST_LABEL = 45
const LONGEST_TITLE = 100
const MIB = 1024 ** 2
const PROCESS_PAUSE_MS = 20
/**
 * With 20 ms between looks, the wait comes to about one second at most.
 */
const PROCESS_LOOKS = 50
const PREVIEW_WIDTHS: Readonly<Partial<Record<string, number>>> = { mobile: 390, tablet: 768 }

type Around = Pick<Cores, "profiles" | "tabs" | "window" | "desktop">

const at =
  (run: (request: AgencyRequest) => Outcome): Operation =>
  (request) =>
    Effect.sync(() => run(request))

const openLayout = (browser: Around, { text = "", scope }: AgencyRequest): Outcome => {
  // An empty list means that the layout doesn't suit the text and scope given.
  const [first, ...others] = pairedLayout(text, scope)
  if (first === undefined) return refused("Disposition incompatible.")
  return {
    ...done("Disposition ouverte."),
    // The first tab is opened before the others are split, so the order of the addresses matters.
    afterwards: () => {
      browser.tabs.open(browser.profiles.shown, first, true, "Today")
      others.forEach(browser.tabs.splitWithNew)
    },
  }
}

const groupClient = (browser: Around, { text = "", subject = "" }: AgencyRequest): Outcome => {
  const { order, splits } = browser.profiles.shown
  // Ids arrive joined by "|". Filtering the profile's own order drops unknown and repeated ids and
  // keeps the order of the tabs: "a|x|a" with only "a" open gives one tab.
  const named = new Set(text.split("|"))
  // A tab that is already in a group or a split is left where it is.
  const isFree = (id: TabId) => browser.tabs.groupOf(id) === undefined && splitOf(splits, id) === undefined
  const chosen = order.filter(({ id, zone }) => zone === "Today" && named.has(id) && isFree(id)).map(({ id }) => id)
  if (chosen.length === 0) return refused("Aucun onglet libre dans Aujourd’hui.")
  // The label is trimmed and cut before the fallback applies, so a blank subject becomes "Client".
  browser.tabs.createGroup(subject.trim().slice(0, LONGEST_LABEL) || "Client", "Blue", chosen)
  return done(`Groupe créé · ${chosen.length}`)
}

const focusTab = (browser: Around, { text }: AgencyRequest): Outcome => {
  const tab = browser.tabs.get(text as TabId)
  // A tab that wasn't found has no profile either, so this one comparison refuses both cases.
  if (tab?.profile !== browser.profiles.shown) return refused("Onglet fermé.")
  return { ...done(), afterwards: () => browser.tabs.select(tab.id) }
}

/**
 * Covers live pages whatever their profile; tabs without one drop out.
 */
const livePages = ({ tabs }: Around) => [...tabs.all.values()].flatMap((tab) => live(tab) ?? [])

/** A page's process is looked for when it is first asked for, and one that hangs is never found. */
const processesFound = (browser: Around) =>
  Effect.sync(() => livePages(browser).every((page) => !page.processId || page.processId() !== undefined)).pipe(
    Effect.repeat({ until: (all) => all, schedule: Schedule.spaced(PROCESS_PAUSE_MS), times: PROCESS_LOOKS }),
  )

/** What each tab of the profile holds in memory; `putsToSleep` first lets go of every hidden page that isn't in use. */
const memoryOf = (browser: Around, putsToSleep: boolean): Outcome => {
  const shown = browser.tabs.current()
  // Shares are taken before any tab is put to sleep, and over all live pages, though the rows
  // below list only the shown profile.
  const shares = sharesOf(livePages(browser), browser.desktop.processMemory?.() ?? new Map())
  const maySleep = (tab: TabRecord) => {
    const page = live(tab)
    // Hidden tabs that are waking or loading are spared as well.
    return page && !shown.has(tab.id) && tab.waking === null && !page.isLoading() && !browser.tabs.inUse(tab, page)
  }
  const tabs = browser.profiles.shown.order.flatMap(({ id }) => browser.tabs.get(id) ?? [])
  const sleeping = putsToSleep ? tabs.filter(maySleep) : []
  sleeping.forEach(browser.tabs.sleep)
  if (sleeping.length > 0) browser.window.publish()
  // Rows are built after the sleep step, so a tab that has let go of its page is listed as asleep
  // with 0 MB. A share of 157,286,400 bytes is shown as 150.
  const rows = tabs.map((tab) => {
    const page = live(tab)
    const mb = Math.round(((page && shares.get(page)) ?? 0) / MIB)
    return { id: tab.id, title: tab.title.slice(0, LONGEST_TITLE), asleep: page === undefined, mb }
  })
  const slept = putsToSleep ? ` · ${sleeping.length} mis en veille` : ""
  return done(`Économie · ${browser.window.prefs.memorySaver}${slept}`, JSON.stringify(rows))
}

/**
 * The report follows even if some process ids were still unknown when the looks ran out.
 */
const tellMemory =
  (browser: Around, putsToSleep: boolean): Operation =>
  () =>
    Effect.map(processesFound(browser), () => memoryOf(browser, putsToSleep))

const resize =
  (browser: Around): PageOperation =>
  ({ text = "" }, { tab }) =>
    Effect.sync(() => {
      // The panes of a split share the window's width, so a preview width isn't offered there.
      if (splitOf(browser.profiles.shown.splits, tab.id)) return refused("Quittez la vue partagée pour redimensionner.")
      const width = PREVIEW_WIDTHS[text]
      // No entry means full width: "mobile" stores 390, while an empty text removes what was
      // stored.
      if (width === undefined) browser.tabs.previewWidths.delete(tab)
      else browser.tabs.previewWidths.set(tab, width)
      // The map only records the width; laying the window out again puts it into effect.
      browser.window.layout()
      return done(width === undefined ? "Pleine largeur" : `Largeur cible · ${width} px`)
    })

type TabOps = "Layout" | "GroupClient" | "Focus" | "Sleep" | "Monitor" | "Resize"

export const tabOperations = (
  browser: Around,
  onPage: (operation: PageOperation) => Operation,
): Pick<Operations, TabOps> => ({
  Layout: at((request) => openLayout(browser, request)),
  GroupClient: at((request) => groupClient(browser, request)),
  Focus: at((request) => focusTab(browser, request)),
  Sleep: tellMemory(browser, true),
  Monitor: tellMemory(browser, false),
  Resize: onPage(resize(browser)),
})
