import type { UpdateState, UpdateStatus } from "../settings/update.ts"
import type { BrowserState } from "./browser-state.ts"
import type { PaletteMode } from "./palette-mode.ts"

export const paletteModeOf = (state: BrowserState | undefined): PaletteMode | null =>
  state?.overlay?._tag === "Palette" ? state.overlay.mode : null

/** What the interface tells of an update: checks that the user didn't ask for stay silent until one is ready. */
export const shownUpdateStatus = ({ status, manual }: UpdateState): UpdateStatus | null =>
  status._tag === "Ready" || (manual && status._tag !== "Idle") ? status : null

/**
 * The sizes after dragging the divider behind the pane at `index`. Neither pane shrinks below the
 * minimum; one that is narrower already only grows.
 */
export const withMovedDivider = (
  sizes: ReadonlyArray<number>,
  index: number,
  delta: number,
  minimum: number,
): ReadonlyArray<number> => {
  const left = sizes[index]
  const right = sizes[index + 1]
  if (left === undefined || right === undefined) return [...sizes]
  const change = Math.min(Math.max(0, right - minimum), Math.max(Math.min(0, minimum - left), delta))
  return sizes.with(index, left + change).with(index + 1, right - change)
}
