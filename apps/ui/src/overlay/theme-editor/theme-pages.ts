/*
 * Splits the row of themes into pages of eight tiles. Counting and slicing both go by tilesOf, so
 * they agree on the import tile at the end.
 */
import { type BrowserState, type Theme, withoutPrivateTheme } from "@ferrune/protocol"

const THEMES_PER_PAGE = 8

/** What the row shows: the themes, then the way to import more. */
export type Tile = { readonly _tag: "Theme"; readonly theme: Theme } | { readonly _tag: "Import" }

const tilesOf = ({ themes }: BrowserState): ReadonlyArray<Tile> => [
  ...withoutPrivateTheme(themes).map((theme): Tile => ({ _tag: "Theme", theme })),
  { _tag: "Import" },
]

/**
 * Never 0, since the import tile is there even without themes. Eight themes make nine tiles, so
 * two pages.
 */
export const themePageCount = (state: BrowserState): number => Math.ceil(tilesOf(state).length / THEMES_PER_PAGE)

export const clampThemePage = (state: BrowserState, page: number): number =>
  Math.min(themePageCount(state) - 1, Math.max(0, page))

export const activeThemePage = ({ themes, themeId }: BrowserState): number => {
  // The import tile comes last and shifts no index. A theme that is not found gives -1, which ends
  // as page 0.
  const at = withoutPrivateTheme(themes).findIndex(({ id }) => id === themeId)
  return Math.max(0, Math.floor(at / THEMES_PER_PAGE))
}

export const tilesOnPage = (state: BrowserState, page: number): ReadonlyArray<Tile> =>
  tilesOf(state).slice(page * THEMES_PER_PAGE, (page + 1) * THEMES_PER_PAGE)
