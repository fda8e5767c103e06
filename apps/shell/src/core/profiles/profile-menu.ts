/*
 * Builds the menu of a profile and pops it up in the window. A private profile can only be closed,
 * while a public one can be edited and, under conditions, deleted. Closing and deleting are
 * effects, so their items start them as fibers when chosen.
 */
import type { MenuItem } from "@ferrune/engine"
import { DEFAULT_PROFILE_ID, type ProfileId } from "@ferrune/protocol"
import type { Cores } from "../cores.ts"
import type { ProfileRecord } from "../state/records.ts"

const SEPARATOR: MenuItem = { _tag: "Separator" }

export const makeProfileMenu = (browser: Cores) => {
  const editTheme = (owner: ProfileRecord) => {
    browser.profiles.select(owner)
    // The command names no profile, so the owner is selected beforehand. An editor that is still
    // open after that is left as it is.
    if (browser.overlays.shown?._tag !== "ThemeEditor") browser.commands.runAction("EditTheme", true)
  }

  const itemsOf = (owner: ProfileRecord, x: number, y: number): ReadonlyArray<MenuItem> => {
    const action = (label: string, run: () => void, enabled = true): MenuItem => ({
      _tag: "Action",
      label,
      run,
      enabled,
    })
    if (owner.private)
      return [action("Close Private Profile", () => void browser.runFork(browser.profiles.closePrivate))]
    // Counted when the menu is built. With default and office it is 2 and office can be deleted;
    // with office alone it is 1 and the item is off.
    const publicCount = browser.profiles.publicProfiles().length
    return [
      action("Edit Name and Icon…", () => browser.profiles.edit(owner.id, x, y)),
      SEPARATOR,
      action("Edit Theme…", () => editTheme(owner)),
      SEPARATOR,
      action(
        "Delete Profile…",
        () => void browser.runFork(browser.profiles.delete(owner)),
        owner.id !== DEFAULT_PROFILE_ID && publicCount > 1,
      ),
    ]
  }

  return {
    showMenu: (id: ProfileId, x: number, y: number) => {
      const owner = browser.profiles.get(id)
      if (owner === undefined) return
      const header: MenuItem = { _tag: "Header", label: owner.name }
      browser.desktop.popup([header, SEPARATOR, ...itemsOf(owner, x, y)], browser.window.host)
    },
  }
}
