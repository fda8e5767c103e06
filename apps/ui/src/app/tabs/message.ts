/*
 * What the tab lists and their name fields report, told apart by `_tag`. Typing carries the
 * field's whole text, and scrolling names its profile, since each profile has a sight of its own.
 */
import type { FolderId, ProfileId, TabId } from "@ferrune/protocol"
import type { Sight } from "./model.ts"

type OfTab = { readonly id: TabId }

export type TabsMessage =
  | ({ readonly _tag: "ClickedTab" } & OfTab)
  | { readonly _tag: "ExpiredSelecting" }
  | { readonly _tag: "TypedTabName"; readonly value: string }
  | { readonly _tag: "PressedEnterInTabName" }
  | { readonly _tag: "PressedEscapeInTabName" }
  | ({ readonly _tag: "BlurredTabName" } & OfTab)
  | { readonly _tag: "ScrolledTabs"; readonly profile: ProfileId; readonly sight: Sight }
  | { readonly _tag: "TypedFolderName"; readonly value: string }
  | { readonly _tag: "PressedEnterInFolderName" }
  | { readonly _tag: "PressedEscapeInFolderName" }
  | { readonly _tag: "BlurredFolderName"; readonly id: FolderId }
