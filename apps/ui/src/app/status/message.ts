/*
 * A union, told apart by `_tag`, of the clicks on the update, agent and media controls; the media
 * messages also carry the id of the tab they concern.
 */
import type { TabId } from "@ferrune/protocol"

type OfTab = { readonly id: TabId }

export type StatusMessage =
  | { readonly _tag: "ClickedRestartToUpdate" }
  | { readonly _tag: "ClickedStopAgents" }
  | ({ readonly _tag: "ClickedMediaPlayer" } & OfTab)
  | ({ readonly _tag: "ClickedMediaPlay" } & OfTab)
  | ({ readonly _tag: "ClickedMediaPause" } & OfTab)
  | ({ readonly _tag: "ClickedMediaPrevious" } & OfTab)
  | ({ readonly _tag: "ClickedMediaNext" } & OfTab)
  | ({ readonly _tag: "ClickedMediaSound" } & OfTab)
  | ({ readonly _tag: "ClickedMediaClose" } & OfTab)
