import { withoutFragment } from "../../shared/without-fragment.ts"
import type {} from "./driver.ts"
import { type Entry, makeEditedFields } from "./edited-fields.ts"

interface PageState {
  readonly url: string
  readonly scroll: readonly [x: number, y: number]
  readonly fields: ReadonlyArray<Entry>
  readonly hasUsersText: boolean
  /** What the site keeps for this tab, as JSON. */
  readonly stored?: string | undefined
}

const AFTER_INPUT_MS = 250
/** Nothing tells that a script emptied or removed a field, as it does when a message is sent. */
const CHECK_MS = 2_000
/** An application draws its fields some time after its document has loaded. */
const REFILL_TRIES = 40
const REFILL_PAUSE_MS = 250

/** Longer texts would travel with each scroll. */
const MOST_STORED = 200_000
/** Most of what a site keeps follows from a press, or from its answer. */
const STORED_WITHIN_MS = 1_000

/** Nothing where a site has no storage, as in a sandbox. */
const readStored = (): string | undefined => {
  try {
    const text = sessionStorage.length > 0 ? JSON.stringify({ ...sessionStorage }) : ""
    return text !== "" && text.length <= MOST_STORED ? text : undefined
  } catch {
    return undefined
  }
}

const here = (): string => withoutFragment(location.href)

/** Tells where the user is in the page and what is filled in but not sent, and brings both back in a later document. */
export const keepPageState = (): void => {
  if (window !== top) return
  const { listen, unlisten, on, push, send } = ferrune
  const edited = makeEditedFields()
  let awaited: ReadonlyArray<Entry> = []
  let hasReturned = false
  let told = ""
  let timer: number | undefined
  let isSoon = false
  let stored: string | undefined

  const report = (hasScrolled = false): void => {
    const fields = [...edited.entries(), ...awaited]
    const scroll = [Math.round(scrollX), Math.round(scrollY)] as const
    const state: PageState = { url: here(), scroll, fields, hasUsersText: ferrune.hasUsersText === true, stored }
    const filled = fields.length > 0 ? JSON.stringify([location.href, fields]) : ""
    if (filled !== told || hasScrolled) send("pageState", JSON.stringify(state), "latest")
    told = filled
    isSoon = false
    clearTimeout(timer)
    if (!edited.isEmpty()) timer = window.setTimeout(report, CHECK_MS)
  }
  const reportSoon = (): void => {
    if (isSoon || edited.isEmpty()) return
    isSoon = true
    clearTimeout(timer)
    timer = window.setTimeout(report, AFTER_INPUT_MS)
  }

  const approach = ({ target }: Event): void => edited.approach(target)
  const edit = (event: Event): void => {
    if (!event.isTrusted) return
    // Further letters go to the same place, and are noticed when their keys come up.
    if (event instanceof InputEvent) watchEdits(unlisten)
    if (edited.add(event.target)) reportSoon()
  }
  const watchEdits = (change: typeof listen): void => {
    change(window, "beforeinput", approach)
    change(window, "input", edit)
  }
  watchEdits(listen)
  listen(window, "focusin", (event: Event) => {
    approach(event)
    watchEdits(listen)
  })
  listen(window, "keyup", reportSoon)
  listen(window, "focusout", () => edited.isEmpty() || report())
  listen(window, "scrollend", ({ target }: Event) => target === document && report(true))

  const keepStored = (): void => {
    const now = readStored()
    if (now === stored) return
    stored = now
    report(true)
  }
  let keeping: number | undefined
  const keepStoredSoon = (): void => {
    clearTimeout(keeping)
    keeping = window.setTimeout(keepStored, STORED_WITHIN_MS)
  }
  for (const type of ["load", "click", "change"]) listen(window, type, keepStoredSoon)
  listen(document, "visibilitychange", keepStored)

  const refill = (tries: number): void => {
    const missing = edited.refill(awaited)
    awaited = tries > 1 ? missing : []
    report()
    if (awaited.length > 0) setTimeout(refill, REFILL_PAUSE_MS, tries - 1)
  }
  on("return", (text) => {
    const { url, scroll, fields, hasUsersText }: PageState = JSON.parse(text)
    if (url !== here()) return
    // The user may have read on from the address's anchor.
    const isUnmoved = (scrollX === 0 && scrollY === 0) || (!hasReturned && location.hash !== "")
    if (isUnmoved && scroll.some(Boolean)) scrollTo({ left: scroll[0], top: scroll[1], behavior: "instant" })
    if (hasReturned) return
    hasReturned = true
    awaited = fields
    if (fields.length === 0) return
    if (hasUsersText) {
      ferrune.hasUsersText = true
      push("touched", true)
    }
    refill(REFILL_TRIES)
  })
}
