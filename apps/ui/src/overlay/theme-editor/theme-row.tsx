/*
 * Draws one page of the themes as round swatches between two arrows, with the import tile after
 * the last theme. Which tiles belong to the page is decided in theme-pages.ts. Clicks leave as
 * messages, and the page itself changes only when a new one comes in through the props.
 */
import { glyphIcon, IconButton } from "@ferrune/interface/kit"
import type { Send } from "@ferrune/interface/runtime"
import { backdropGradient, grainOpacity } from "@ferrune/interface/theme"
import { type BrowserState, backdropOf, type Theme } from "@ferrune/protocol"
import { deleteThemeButton } from "../delete-theme-button.tsx"
import type { ThemeEditorMessage } from "./message.ts"
import { clampThemePage, themePageCount, tilesOnPage } from "./theme-pages.ts"

type RowProps = {
  readonly shown: BrowserState
  readonly page: number
  readonly send: Send<ThemeEditorMessage>
}

/**
 * One theme as a button, with the button from deleteThemeButton beside it rather than inside,
 * since a button may not hold another. The look is taken for the present appearance.
 */
const themeTile = (theme: Theme, { shown, send }: RowProps) => {
  const { id, name } = theme
  const backdrop = backdropOf(theme, shown.appearance)
  const style = { "--backdrop": backdropGradient(backdrop), "--grain": grainOpacity(backdrop.grain).toFixed(3) }
  return (
    <li key={id}>
      <button
        type="button"
        class="round-swatch grained"
        style={style}
        aria-label={name}
        title={name}
        aria-pressed={id === shown.themeId}
        onClick={() => send({ _tag: "ClickedTheme", id })}
      />
      {deleteThemeButton(theme, () => send({ _tag: "ClickedDeleteTheme", id }))}
    </li>
  )
}

/**
 * Its key is a fixed word, which is enough as there is one such tile in the row.
 */
const importTile = ({ send }: RowProps) => (
  <li key="import">
    <button
      type="button"
      class="round-swatch import"
      aria-label="Import from Arc"
      title="Import the themes of your Arc spaces"
      onClick={() => send({ _tag: "ClickedImportArcThemes" })}
    >
      {glyphIcon("import")}
    </button>
  </li>
)

export const ThemeRow = (props: RowProps) => {
  const { shown, send } = props
  // The page may lie past the end of the themes shown here, and slicing there would give an empty
  // row. The arrows use the same clamped page: with a single page it is both first and last, so
  // both are disabled.
  const page = clampThemePage(shown, props.page)
  return (
    <div class="theme-row">
      <IconButton
        small
        icon="chevron-left"
        label="Previous themes"
        disabled={page === 0}
        onClick={() => send({ _tag: "ClickedPreviousThemes" })}
      />
      <ul aria-label="Themes">
        {tilesOnPage(shown, page).map((tile) =>
          tile._tag === "Theme" ? themeTile(tile.theme, props) : importTile(props),
        )}
      </ul>
      <IconButton
        small
        icon="chevron-right"
        label="More themes"
        disabled={page === themePageCount(shown) - 1}
        onClick={() => send({ _tag: "ClickedNextThemes" })}
      />
    </div>
  )
}
