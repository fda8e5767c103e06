import type { SplitId } from "@ferrune/protocol"

export type PagesModel = {
  /** The divider that is held, between the panes `index` and `index + 1`, and the sizes when it was pressed. */
  readonly splitResize: { readonly id: SplitId; readonly index: number; readonly from: ReadonlyArray<number> } | null
}

export const pages: PagesModel = { splitResize: null }
