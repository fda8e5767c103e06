/*
 * Builds the Appearance section: the mode, the window's opacity, the way to the theme editor, the
 * app icon and the themes. All of it is drawn from `shown` and choices go out through `send`, so a
 * control shows its new value when the state comes back. The app icons depend on
 * `systemWindowButtons`, and the theme list gives way to a note while something private is on
 * screen.
 */
import { type Choice, SegmentedChoice, Slider, systemWindowButtons } from "@ferrune/interface/kit"
import { memo } from "@ferrune/interface/runtime"
import { currentTheme, themeVariables } from "@ferrune/interface/theme"
import {
  type BrowserState,
  backdropOf,
  MIN_WINDOW_OPACITY,
  privateOnScreen,
  type Scheme,
  type Theme,
  type ThemeMode,
  themeModeOf,
  withoutPrivateTheme,
} from "@ferrune/protocol"
import { deleteThemeButton } from "../delete-theme-button.tsx"
import { AppIcons } from "./app-icons.tsx"
import { ActionButton, type SectionProps, SettingsGroup, SettingsRow } from "./rows.tsx"

const THEME_MODES: ReadonlyArray<Choice<ThemeMode>> = [
  { value: "Auto", label: "Auto", glyph: "auto" },
  { value: "Light", label: "Light", glyph: "sun" },
  { value: "Dark", label: "Dark", glyph: "moon" },
]

export const opacityDetail = ({
  windowTranslucency,
  windowOpacity,
}: Pick<BrowserState, "windowTranslucency" | "windowOpacity">): string => {
  // There is no default case: the return type has no undefined, so a further kind of translucency
  // without a text fails the type check.
  switch (windowTranslucency) {
    case "Unsupported":
      return "Seeing through the window needs Windows 11, version 22H2 or later."
    case "AfterRestart":
      // Below 1 a see-through window is already asked for but can't be seen yet, so the text tells
      // how to get it; at 1 it explains the slider first.
      return windowOpacity < 1
        ? "Quit and open Ferrune again to see through the window."
        : "How much of the desktop shows behind the sidebar. Takes effect when Ferrune next opens."
    case "Live":
      return "Adjust how much of your desktop shows through the sidebar."
  }
}

const opacityRow = ({ shown, send }: SectionProps) => {
  // Rounded, as 0.55 * 100 gives 55.00000000000001. The same text serves the slider and the count
  // beside it.
  const percent = `${Math.round(shown.windowOpacity * 100)}%`
  return (
    <SettingsRow label="Window opacity" detail={opacityDetail(shown)}>
      <Slider
        label="Window opacity"
        value={shown.windowOpacity}
        least={MIN_WINDOW_OPACITY}
        step={0.05}
        text={percent}
        disabled={shown.windowTranslucency === "Unsupported"}
        moved={(opacity) => send({ _tag: "ChangedWindowOpacity", opacity })}
      />
      <span class="count">{percent}</span>
    </SettingsRow>
  )
}

type TileProps = {
  readonly theme: Theme
  readonly appearance: Scheme
  readonly chosen: boolean
  readonly send: SectionProps["send"]
}

/**
 * The swatch is painted with the backdrop for the `appearance` handed in, so one theme can look
 * different in light and dark. The delete button stands beside the tile's button, not in it, as
 * buttons can't be nested.
 */
const ThemeTile = memo("ThemeTile", ({ theme, appearance, chosen, send }: TileProps) => {
  const { id, name } = theme
  return (
    <li>
      <button type="button" title={name} aria-pressed={chosen} onClick={() => send({ _tag: "ClickedTheme", id })}>
        <span class="swatch theme" style={themeVariables(backdropOf(theme, appearance))}>
          <span class="grained" />
        </span>
        {name}
      </button>
      {deleteThemeButton(theme, () => send({ _tag: "ClickedDeleteTheme", id }))}
    </li>
  )
})

const themes = ({ shown, send }: SectionProps) => {
  // Returns before the list and the import button, so no theme can be picked here while private
  // browsing is on screen.
  if (privateOnScreen(shown)) return <p class="note soft">Private browsing always uses its own dark theme.</p>
  // May find nothing, for which the heading falls back to “this profile”.
  const profile = shown.profiles.find(({ id }) => id === shown.activeProfileId)
  return (
    <>
      <h3>Theme for {profile?.name ?? "this profile"}</h3>
      <ul class="themes" aria-label="Themes">
        {withoutPrivateTheme(shown.themes).map((theme) => (
          <ThemeTile
            key={theme.id}
            theme={theme}
            appearance={shown.appearance}
            chosen={theme.id === shown.themeId}
            send={send}
          />
        ))}
      </ul>
      <ActionButton id="ImportArcThemes" label="Import themes from Arc…" shown={shown} send={send} />
    </>
  )
}

/**
 * The current mode is worked out from the theme by `themeModeOf`, so it follows whatever
 * `currentTheme` gives for this state.
 */
export const AppearanceSection = (props: SectionProps) => {
  const { shown, send } = props
  return (
    <>
      <SettingsGroup>
        <SettingsRow label="Mode" detail="Auto follows your system settings.">
          <SegmentedChoice
            label="Mode"
            options={THEME_MODES}
            current={themeModeOf(currentTheme(shown).theme)}
            message={(mode) => ({ _tag: "ClickedThemeMode", mode }) as const}
            send={send}
          />
        </SettingsRow>
        {opacityRow(props)}
        <SettingsRow label="Edit theme" detail="Adjust colours, intensity and grain.">
          <ActionButton id="EditTheme" label="Edit…" shown={shown} send={send} />
        </SettingsRow>
      </SettingsGroup>
      {systemWindowButtons(shown) ? <AppIcons {...props} /> : null}
      {themes(props)}
    </>
  )
}
