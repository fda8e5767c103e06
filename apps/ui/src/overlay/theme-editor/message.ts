import type { PadPoint, Roll } from "@ferrune/interface/theme"
import type { ThemeId, ThemeMode } from "@ferrune/protocol"

export type Own = {
  /** The colour that the pointer carries, by its place. */
  readonly dragging: number | null
  /** The page of the theme row. */
  readonly page: number
  /** What was sent last, since the state may still be on its way; only haptic steps ask for it. */
  readonly intensity: number | null
  readonly grain: number | null
}

export type ThemeEditorMessage =
  | ({ readonly _tag: "PressedPad" } & PadPoint)
  | ({ readonly _tag: "DraggedPad" } & PadPoint)
  | { readonly _tag: "ReleasedPad" }
  | ({ readonly _tag: "NudgedColor"; readonly index: number } & PadPoint)
  | { readonly _tag: "ClickedAddColor" }
  | { readonly _tag: "ClickedRemoveColor" }
  | { readonly _tag: "ClickedShuffle" }
  | ({ readonly _tag: "Rolled" } & Roll)
  | { readonly _tag: "ClickedMode"; readonly mode: ThemeMode }
  | { readonly _tag: "ChangedIntensity"; readonly value: number }
  | { readonly _tag: "ChangedGrain"; readonly value: number }
  | { readonly _tag: "ClickedTheme"; readonly id: ThemeId }
  | { readonly _tag: "ClickedDeleteTheme"; readonly id: ThemeId }
  | { readonly _tag: "ClickedPreviousThemes" }
  | { readonly _tag: "ClickedNextThemes" }
  | { readonly _tag: "ClickedImportArcThemes" }
