import type { MenuItem } from "@ferrune/engine"
import { DEFAULT_PROFILE_ID } from "@ferrune/protocol"
import type { BrowserContext } from "../context.ts"
import type { ProfileRecord } from "../state/records.ts"
import type { ProfileKeeping } from "./operations.ts"

const SEPARATOR: MenuItem = { _tag: "Separator" }

export const makeProfileMenu = (browser: BrowserContext): Pick<ProfileKeeping, "profileMenu"> => {
  const editTheme = (owner: ProfileRecord) => {
    browser.selectProfile(owner)
    if (browser.overlays.shown?._tag !== "ThemeEditor") browser.runAction("EditTheme", true)
  }

  const itemsOf = (owner: ProfileRecord, x: number, y: number): ReadonlyArray<MenuItem> => {
    const action = (label: string, run: () => void, enabled = true): MenuItem => ({
      _tag: "Action",
      label,
      run,
      enabled,
    })
    if (owner.private) return [action("Close Private Profile", () => void browser.runFork(browser.closePrivateProfile))]
    const publicCount = browser.profiles.filter((profile) => !profile.private).length
    return [
      action("Edit Name and Icon…", () => browser.editProfile(owner.id, x, y)),
      SEPARATOR,
      action("Edit Theme…", () => editTheme(owner)),
      SEPARATOR,
      action(
        "Delete Profile…",
        () => void browser.runFork(browser.deleteProfile(owner)),
        owner.id !== DEFAULT_PROFILE_ID && publicCount > 1,
      ),
    ]
  }

  return {
    profileMenu: (id, x, y) => {
      const owner = browser.profileOf(id)
      if (owner === undefined) return
      const header: MenuItem = { _tag: "Header", label: owner.name }
      browser.desktop.popup([header, SEPARATOR, ...itemsOf(owner, x, y)], browser.window)
    },
  }
}
