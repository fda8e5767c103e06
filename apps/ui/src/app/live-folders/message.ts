/*
 * Clicks on a live folder as plain data. Each names its folder by id; an item adds its address, a
 * right click its point.
 */
import type { LiveFolderId } from "@ferrune/protocol"
import type { Point } from "../point.ts"

type OfFolder = { readonly id: LiveFolderId }

export type LiveFoldersMessage =
  | ({ readonly _tag: "ClickedLiveFolderHeader" } & OfFolder)
  | ({ readonly _tag: "ClickedLiveFolderKey" } & OfFolder)
  | ({ readonly _tag: "ClickedLiveFolderItem"; readonly url: string } & OfFolder)
  | ({ readonly _tag: "RightClickedLiveFolder" } & OfFolder & Point)
