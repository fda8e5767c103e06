import type { PinnedTree, SplitId, SplitSide, TabId, TabOrder, TabZone } from "@ferrune/protocol"
import type { ClosedTab } from "./closed-tabs.ts"
import type { BrowserStoreState } from "./state.ts"

export interface Place {
  readonly id: TabId
  readonly zone: TabZone
  /** Counts the zone's other tabs. */
  readonly index: number
}

export type StoreAction =
  | ({ readonly _tag: "Insert" } & Place)
  /** Puts many tabs at the ends of their zones at once; the tree has a place for those that are pinned. */
  | { readonly _tag: "InsertAll"; readonly rows: TabOrder; readonly tree: PinnedTree }
  | { readonly _tag: "Home" }
  | { readonly _tag: "Select"; readonly id: TabId }
  | ({ readonly _tag: "Move" } & Place)
  | { readonly _tag: "SetPinned"; readonly tree: PinnedTree; readonly pin?: ReadonlyArray<TabId> | undefined }
  | { readonly _tag: "SyncPins"; readonly tree: PinnedTree; readonly removed: ReadonlySet<TabId> }
  | { readonly _tag: "Split"; readonly id: TabId; readonly side: SplitSide; readonly splitId: SplitId }
  | { readonly _tag: "Separate"; readonly id: SplitId }
  | { readonly _tag: "Resize"; readonly id: SplitId; readonly sizes: ReadonlyArray<number> }
  | { readonly _tag: "Group"; readonly joining: ReadonlyArray<TabId>; readonly members: ReadonlyArray<TabId> }
  /** `keep` lets a tab rest: it hands on the selection and leaves its split, but keeps its row. */
  | {
      readonly _tag: "Close"
      readonly id: TabId
      readonly keep: boolean
      readonly closed?: ClosedTab | undefined
    }
  | { readonly _tag: "Reopen"; readonly id: TabId }
  | { readonly _tag: "ForgetClosed" }
  | { readonly _tag: "Restore"; readonly state: Partial<Omit<BrowserStoreState, "order">> }

export type ActionOf<Tag extends StoreAction["_tag"]> = Extract<StoreAction, { readonly _tag: Tag }>
