/*
 * Gives each profile a backdrop in its own theme, in the order of `browser.profiles`. Before there
 * is any state, a single layer with the current theme fills the window.
 */
import { currentTheme, themeVariables, windowOpacityOf } from "@ferrune/interface/theme"
import { type BrowserState, backdropOf, type Backdrop as Colours, DEFAULT_THEME, type Profile } from "@ferrune/protocol"

type BackdropsProps = { readonly browser: BrowserState | null }

const layer = (key: string, backdrop: Colours) => (
  <div key={key} class="backdrop theme" style={themeVariables(backdrop)} />
)

/**
 * A profile whose theme isn't among the known ones gets the default, so its layer always has
 * colours.
 */
const themeOf = ({ themes }: BrowserState, { themeId }: Profile) =>
  themes.find(({ id }) => id === themeId) ?? DEFAULT_THEME

/** The window's colours, one layer for each profile. The swipe fades from one to the next. */
export const Backdrops = ({ browser }: BackdropsProps) => (
  <div class="backdrops" style={{ "--window-opacity": windowOpacityOf(browser).toFixed(2) }}>
    {browser === null
      ? layer("", currentTheme(null).backdrop)
      : browser.profiles.map((profile) => layer(profile.id, backdropOf(themeOf(browser, profile), browser.appearance)))}
  </div>
)
