import type { TabZone } from "@ferrune/protocol"

export const MAX_CLOSED_TABS = 25

export interface PageHistory {
  /** `state` is the page engine's own: scroll position, form contents. */
  readonly entries: ReadonlyArray<{ readonly url: string; readonly title: string; readonly state?: string | undefined }>
  readonly index: number
}

export interface ClosedTab {
  readonly zone: TabZone
  /** Its place among the tabs of its zone. */
  readonly index: number
  readonly url: string
  readonly title: string
  readonly favicon: string | null
  readonly history: PageHistory | null
}

/** Newest last. */
export const withClosed = (closed: ReadonlyArray<ClosedTab>, tab: ClosedTab): ReadonlyArray<ClosedTab> =>
  [...closed, tab].slice(-MAX_CLOSED_TABS)
