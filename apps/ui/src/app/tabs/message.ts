import type { FolderId, GroupId, ProfileId, TabId } from "@ferrune/protocol"
import type { Point } from "../point.ts"
import type { Sight } from "./model.ts"

type OfTab = { readonly id: TabId }
type OfFolder = { readonly id: FolderId }
type OfGroup = { readonly id: GroupId }

export type TabsMessage =
  | ({ readonly _tag: "ClickedTab" } & OfTab)
  | { readonly _tag: "ExpiredSelecting" }
  | ({ readonly _tag: "ClickedCloseTab" } & OfTab)
  | ({ readonly _tag: "ClickedRemoveTab" } & OfTab)
  | ({ readonly _tag: "MiddleClickedTab" } & OfTab)
  | ({ readonly _tag: "RightClickedTab" } & OfTab & Point)
  | ({ readonly _tag: "ClickedTabSound" } & OfTab)
  | ({ readonly _tag: "DoubleClickedTab" } & OfTab)
  | { readonly _tag: "TypedTabName"; readonly value: string }
  | { readonly _tag: "PressedEnterInTabName" }
  | { readonly _tag: "PressedEscapeInTabName" }
  | { readonly _tag: "BlurredTabName" }
  | { readonly _tag: "ClickedNewTab" }
  | { readonly _tag: "ClickedClearToday" }
  | { readonly _tag: "ScrolledTabs"; readonly profile: ProfileId; readonly sight: Sight }
  | ({ readonly _tag: "ClickedGroupHeader" } & OfGroup)
  | ({ readonly _tag: "ClickedCloseGroup" } & OfGroup)
  | ({ readonly _tag: "ClickedFolderHeader" } & OfFolder)
  | ({ readonly _tag: "RightClickedFolder" } & OfFolder & Point)
  | ({ readonly _tag: "DoubleClickedFolderName" } & OfFolder)
  | { readonly _tag: "TypedFolderName"; readonly value: string }
  | { readonly _tag: "PressedEnterInFolderName" }
  | { readonly _tag: "PressedEscapeInFolderName" }
  | { readonly _tag: "BlurredFolderName" }
