import { DEFAULT_THEME_ID } from "@ferrune/protocol"
import type { BrowserContext } from "../context.ts"
import { deleteTheme, editActiveTheme, selectTheme, setActiveThemeMode } from "../profiles/themes.ts"
import type { Handlers } from "./handlers.ts"

/** Profiles and how they look. */
export const profileCommands = (browser: BrowserContext) =>
  ({
    SelectProfile: ({ id }) => {
      const profile = browser.profileOf(id)
      if (profile) browser.selectProfile(profile)
    },
    ShowProfileMenu: ({ id, x, y }) => browser.profileMenu(id, x, y),
    EditProfile: ({ id, x, y }) => browser.editProfile(id, x, y),
    RenameProfile: ({ id, name }) => browser.renameProfile(id, name),
    SetProfileIcon: ({ id, icon }) => browser.setProfileIcon(id, icon),
    ClearBrowsingData: ({ data }) => browser.clearBrowsingData(browser.profile, data),
    SelectTheme: ({ id }) => browser.changeThemes(selectTheme(browser.themes, id)),
    EditTheme: ({ backdrop }) => browser.changeThemes(editActiveTheme(browser.themes, backdrop, browser.newThemeId())),
    SetThemeMode: ({ mode }) => {
      const appearance = browser.desktop.appearance()
      browser.changeThemes(setActiveThemeMode(browser.themes, appearance, mode, browser.newThemeId()))
    },
    DeleteTheme: ({ id }) => {
      // In a private profile, and for a preset, nothing would be deleted.
      if (browser.profile.private || !browser.themes.themes.some((theme) => theme.id === id)) return
      for (const profile of browser.profiles) if (profile.themeId === id) profile.themeId = DEFAULT_THEME_ID
      browser.saveProfiles()
      browser.changeThemes(deleteTheme(browser.themes, id))
    },
  }) satisfies Partial<Handlers>
