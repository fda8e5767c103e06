/*
 * Turns the interface's requests about profiles and themes into calls on the profiles core. Theme
 * changes share one path: a function from themes.ts takes the current themes, and its result is
 * handed to changeThemes.
 */
import { DEFAULT_THEME_ID } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import { deleteTheme, editActiveTheme, selectTheme, setActiveThemeMode } from "../profiles/themes.ts"
import type { Handlers } from "./handlers.ts"

/** Profiles and how they look. */
export const profileCommands = (browser: Cores) =>
  ({
    SelectProfile: ({ id }) => {
      // An id that matches no profile is ignored.
      const profile = browser.profiles.get(id)
      if (profile) browser.profiles.select(profile)
    },
    ShowProfileMenu: ({ id, x, y }) => browser.profiles.showMenu(id, x, y),
    EditProfile: ({ id, x, y }) => browser.profiles.edit(id, x, y),
    RenameProfile: ({ id, name }) => browser.profiles.rename(id, name),
    SetProfileIcon: ({ id, icon }) => browser.profiles.setIcon(id, icon),
    ClearBrowsingData: ({ data }) => browser.profiles.clearBrowsingData(browser.profiles.shown, data),
    SelectTheme: ({ id }) => browser.profiles.changeThemes(selectTheme(browser.profiles.themes, id)),
    EditTheme: ({ backdrop }) =>
      browser.profiles.changeThemes(editActiveTheme(browser.profiles.themes, backdrop, browser.profiles.newThemeId())),
    SetThemeMode: ({ mode }) => {
      // The desktop's appearance is read anew for each request, and goes in along with the wanted
      // mode.
      const appearance = browser.desktop.appearance()
      browser.profiles.changeThemes(
        setActiveThemeMode(browser.profiles.themes, appearance, mode, browser.profiles.newThemeId()),
      )
    },
    DeleteTheme: ({ id }) => {
      // In a private profile, and for a preset, nothing would be deleted.
      if (browser.profiles.shown.private || !browser.profiles.themes.themes.some((theme) => theme.id === id)) return
      // Every profile that wears the theme goes back to the default first, not just the one shown,
      // so that none is left with the id of a deleted theme. This is saved before the theme itself
      // goes.
      for (const profile of browser.profiles.all) if (profile.themeId === id) profile.themeId = DEFAULT_THEME_ID
      browser.profiles.save()
      browser.profiles.changeThemes(deleteTheme(browser.profiles.themes, id))
    },
  }) satisfies Partial<Handlers>
