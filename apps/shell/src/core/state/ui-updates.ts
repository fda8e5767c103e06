import { isDeepStrictEqual } from "node:util"
import type { Page } from "@ferrune/engine"
import { BrowserState, BrowserUpdate, Channel, Fields, type ReceivedState, type Tab } from "@ferrune/protocol"
import { Schema } from "effect"

const encodeUpdate = Schema.encodeSync(BrowserUpdate)
const FIELDS = Object.keys(Fields.fields) as ReadonlyArray<keyof Fields>

const changedRows = (before: ReadonlyArray<Tab>, next: ReadonlyArray<Tab>) => {
  const reordered = before.length !== next.length || next.some((tab, index) => tab.id !== before[index]?.id)
  const known = reordered ? new Map(before.map((tab) => [tab.id, tab])) : undefined
  const tabs = next.filter((tab, index) => !isDeepStrictEqual(tab, known ? known.get(tab.id) : before[index]))
  return { tabs, ...(reordered && { order: next.map(({ id }) => id) }) }
}

/** What brings a document from the state that it has to the next one; nothing when they are equal. */
export const changes = ({ revision, state: before }: ReceivedState, next: BrowserState): BrowserUpdate | undefined => {
  const changed = FIELDS.filter((name) => !isDeepStrictEqual(before[name], next[name]))
  // An absence can't be told as a change.
  if (changed.some((name) => next[name] === undefined)) return { _tag: "Snapshot", revision: revision + 1, state: next }
  const rows = before.tabs === next.tabs ? { tabs: [] } : changedRows(before.tabs, next.tabs)
  if (changed.length === 0 && rows.tabs.length === 0 && rows.order === undefined) return undefined
  const fields: Fields = Object.fromEntries(changed.map((name) => [name, next[name]]))
  return { _tag: "Changes", revision: revision + 1, fields, ...rows }
}

const TESTS = Object.entries(BrowserState.fields).map(
  ([name, field]) => [name as keyof BrowserState, Schema.is(field)] as const,
)

/** The state without what no document could read: lists keep their other entries, and the rest is as it was before. */
const soundPart = (state: BrowserState, before: Partial<BrowserState> = {}): BrowserState => {
  const damaged = TESTS.filter(([name, isSound]) => name in state && !isSound(state[name]))
  const mended = damaged.map(([name, isSound]) => {
    const value = state[name]
    return [name, Array.isArray(value) ? value.filter((one) => isSound([one])) : (before[name] ?? null)]
  })
  return { ...state, ...Object.fromEntries(mended) }
}

const updateTo = (state: BrowserState, last: ReceivedState | undefined) => {
  const update: BrowserUpdate | undefined = last ? changes(last, state) : { _tag: "Snapshot", revision: 1, state }
  return update && { encoded: encodeUpdate(update), delivery: { revision: update.revision, state } }
}

/** Sends each interface document the least that it needs. What can't be told keeps nothing else back. */
export const makeUiUpdates = (damaged: (cause: unknown) => void) => {
  /** Documents that were sent the same update share its record. */
  const deliveries = new WeakMap<Page, ReceivedState>()

  const soundUpdateTo = (state: BrowserState, last: ReceivedState | undefined) => {
    try {
      return updateTo(state, last)
    } catch (cause) {
      damaged(cause)
      return updateTo(soundPart(state, last?.state), last)
    }
  }

  const sendTo = (pages: ReadonlyArray<Page>, last: ReceivedState | undefined, state: BrowserState) => {
    const update = soundUpdateTo(state, last)
    if (update === undefined) return
    for (const page of pages) {
      page.send(Channel.state, update.encoded)
      deliveries.set(page, update.delivery)
    }
  }

  return {
    /** The document has nothing any more. */
    reset: (page: Page): void => void deliveries.delete(page),
    send: (pages: ReadonlyArray<Page>, state: BrowserState): void => {
      const groups = Map.groupBy(pages, (page) => deliveries.get(page))
      for (const [last, group] of groups) sendTo(group, last, state)
    },
  }
}
