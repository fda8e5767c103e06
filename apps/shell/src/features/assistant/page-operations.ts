/*
 * Joins page inspections to assistant operations, and checks after each reading that the page is
 * still the one asked about. The user may switch tabs or navigate while a page is read, and a
 * result that no longer fits is replaced by a refusal. Pages other than the shown one are found by
 * tab id and address together, within the shown profile.
 */
import type { AgencyRequest, TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import { live } from "../../core/tabs/browser-model.ts"
import type { Operations } from "./assistant.ts"
import { type Inspection, inspect } from "./inspection/inspect.ts"
import { done, type Operation, refused } from "./outcome.ts"
import { isWebAddress, type PageOperation, type ShownPage } from "./shown-page.ts"

const LONGEST_COMPARED = 1350

type Around = Pick<Cores, "tabs" | "profiles">

/** A page of the profile that is to be at that address, and whether it still is. */
const pageAt = ({ tabs, profiles }: Around, id: string | undefined, url: string | undefined) => {
  const tab = tabs.get(id as TabId)
  // A tab of another profile, or one without a live page, is treated as absent.
  const page = tab?.profile === profiles.shown ? live(tab) : undefined
  if (tab === undefined || page === undefined || url === undefined || !isWebAddress(url)) return undefined
  // Compares the page object as well as the address, so a new page at the same address doesn't
  // pass.
  const isThere = () => live(tab) === page && page.url() === url
  return isThere() ? { page, isThere } : undefined
}

const inspectShown =
  (inspection: Inspection): PageOperation =>
  (_, { page, isCurrent }) =>
    Effect.map(inspect(page, inspection), (outcome) => (isCurrent() ? outcome : refused("Onglet modifié. Réessayez.")))

/**
 * `text` holds the id of the second tab and `otherUrl` the address it is expected at. A tab isn't
 * compared with itself.
 */
const compareWith = (browser: Around): PageOperation =>
  Effect.fnUntraced(function* ({ text, otherUrl, tab }: AgencyRequest, { page, isCurrent }: ShownPage) {
    const other = text === tab ? undefined : pageAt(browser, text, otherUrl)
    if (other === undefined) return refused("Onglet indisponible ou modifié.")
    const pages = [page, other.page]
    // Both are read at once, so the wait is that of the slower page, not the sum.
    const extracts = yield* Effect.all(
      pages.map((one) => inspect(one, "Extract")),
      { concurrency: "unbounded" },
    )
    // `inspect` doesn't fail but refuses, and a refusal carries no value; one missing value is
    // enough to drop the comparison.
    if (!isCurrent() || !other.isThere() || extracts.some(({ value }) => !value)) {
      return refused("Extrait indisponible ou onglet modifié.")
    }
    // Nothing is awaited since the check above, so each host still belongs to its extract. With
    // 1350 characters each, the two make at most 2700 besides the headings.
    const parts = extracts.map(({ value = "" }, index) => {
      const { hostname } = new URL(pages[index]?.url() ?? "")
      return `Page ${index === 0 ? "A" : "B"} · ${hostname}\n${value.slice(0, LONGEST_COMPARED)}`
    })
    return done("Relisez les extraits avant envoi.", parts.join("\n\n"))
  })

/** Tells whether a page that the user follows has changed; it need not be shown. */
const watch =
  (browser: Around): Operation =>
  ({ tab, otherUrl }) =>
    Effect.suspend(() => {
      const watched = pageAt(browser, tab, otherUrl)
      // A page that is still loading would give the digest of unfinished text, which could pass
      // for a change.
      if (watched === undefined || watched.page.isLoading()) return Effect.succeed(refused("Indisponible."))
      return Effect.map(inspect(watched.page, "Watch"), (outcome) =>
        watched.isThere() ? outcome : refused("Onglet modifié."),
      )
    })

type PageOps = "Reader" | "Inspect" | "Extract" | "Capture" | "Compare" | "Watch"

export const pageOperations = (
  browser: Around,
  onPage: (operation: PageOperation) => Operation,
): Pick<Operations, PageOps> => ({
  Reader: onPage(inspectShown("Reader")),
  Inspect: onPage(inspectShown("Inspect")),
  Extract: onPage(inspectShown("Extract")),
  Capture: onPage(inspectShown("Capture")),
  Compare: onPage(compareWith(browser)),
  Watch: watch(browser),
})
