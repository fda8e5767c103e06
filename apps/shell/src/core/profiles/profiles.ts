/*
 * Adds, shows, edits, steps through, deletes and saves the profiles of a browser. The list, the
 * shown profile and the last public one live on the browser and are read again on each call, so
 * nothing here goes stale while an effect waits. Closing and deleting choose a successor and leave
 * the rest to retireProfile. Private profiles are kept out of edits, and showing one leaves the
 * remembered public profile as it is.
 */
import { randomUUID } from "node:crypto"
import { join } from "node:path"
import type { MessageBox } from "@ferrune/engine"
import {
  cutName,
  DEFAULT_PROFILE_ID,
  nextProfileIcon,
  nextProfileName,
  nextProfileTheme,
  PROFILE_NAME_MAX,
  ProfileId,
  profileStep,
} from "@ferrune/protocol"
import { Effect } from "effect"
import type { BrowserContext } from "../context.ts"
import type { ProfileOperations, ProfileStart } from "../operations.ts"
import type { ProfileRecord } from "../state/records.ts"
import { makeActiveThemes } from "./active-themes.ts"
import { privateExtensionsRoot } from "./profile-files.ts"
import { encodeSavedProfiles, PROFILES_FILE, type ProfileMeta, savedProfilesOf } from "./saved-profiles.ts"
import { normalize } from "./themes.ts"

/**
 * The place of "Delete Profile" among the buttons of the question, which is what ask answers with.
 * Reordering the buttons means changing this and the default and cancel indexes too.
 */
const DELETE = 0

const deleteQuestion = (name: string): MessageBox => ({
  kind: "Warning",
  message: `Delete “${name}”?`,
  detail: "Its tabs close, and its cookies, history and extensions are deleted. This cannot be undone.",
  buttons: ["Delete Profile", "Cancel"],
  defaultButton: 1,
  cancelButton: 1,
})

/**
 * Passes the last public id along with the shown one, so that the file can name a public profile
 * as active while a private one is shown.
 */
export const profilesText = ({ profiles, profile, lastPublic }: BrowserContext): string =>
  encodeSavedProfiles(savedProfilesOf(profiles, profile.id, lastPublic))

export const makeProfiles = (browser: BrowserContext): Omit<ProfileOperations, "selectProfile" | "showAppIcon"> => {
  // flushThemes is held back from the returned operations; saveEverything calls it.
  const { flushThemes, ...themes } = makeActiveThemes(browser)
  const profileOf = (id: ProfileId) => browser.profiles.find((profile) => profile.id === id)
  const publicProfiles = () => browser.profiles.filter((profile) => !profile.private)
  const privateProfile = () => browser.profiles.find((profile) => profile.private)

  const publicProfile = () => {
    if (!browser.profile.private) return browser.profile
    const all = publicProfiles()
    // The id in lastPublic may belong to no profile in the list. Then the first public one is
    // taken, and the shown private one only when there is no public one at all.
    return all.find(({ id }) => id === browser.lastPublic) ?? all[0] ?? browser.profile
  }

  const saveProfiles = () => browser.write(join(browser.userData, PROFILES_FILE), profilesText(browser))

  // Chooses the theme and the icon, and the name unless one is given, in view of those that all
  // present profiles have, the private one included.
  const nextProfile = (name?: string): ProfileMeta => {
    const all = browser.profiles
    return {
      id: ProfileId.make(randomUUID()),
      name: name ?? nextProfileName(all.map((profile) => profile.name)),
      themeId: nextProfileTheme(all.map(({ themeId }) => themeId)),
      icon: nextProfileIcon(all.map(({ icon }) => icon)),
    }
  }

  const addProfile = Effect.fnUntraced(function* (start?: ProfileStart) {
    const { owner, ready } = yield* browser.startProfile(nextProfile(start?.name))
    // Runs in the scope of the profile, so the profile can be shown before this work is done, and
    // closing the scope ends it.
    yield* Effect.forkIn(ready, owner.scope)
    if (browser.tearingDown()) return
    browser.selectProfile(owner)
    if (start) browser.openTab(owner, start.url, true, "Today")
    else browser.overlays.openPalette("NewTab")
  })

  const closePrivateProfile = Effect.gen(function* () {
    const owner = privateProfile()
    if (owner === undefined || browser.tearingDown()) return
    browser.downloads.forgetPrivate(owner.id)
    // If a public profile is shown, publicProfile returns that one, so closing the private profile
    // from its menu doesn't switch away from it.
    yield* browser.retireProfile(owner, publicProfile(), false)
    yield* browser.storage.removeDirectory(join(privateExtensionsRoot(browser.userData), owner.id))
  }).pipe(Effect.withSpan("Browser.closePrivateProfile"))

  const mayDelete = (owner: ProfileRecord) =>
    owner.id !== DEFAULT_PROFILE_ID && publicProfiles().length > 1 && browser.profiles.includes(owner)

  const deleteProfile = Effect.fn("Browser.deleteProfile")(function* (owner: ProfileRecord) {
    if (owner.private) return yield* closePrivateProfile
    if (!mayDelete(owner)) return
    const answer = yield* browser.desktop.ask(browser.window, deleteQuestion(owner.name))
    // Checked again because the list may have changed while the question was open. Another
    // deletion could have made this the last public profile.
    if (answer !== DELETE || !mayDelete(owner) || browser.tearingDown()) return
    const at = browser.profiles.indexOf(owner)
    browser.archives.close(owner.id)
    // In default, work, home, deleting home leads to work. At index 0 there is nothing before, so
    // the one after is taken.
    yield* browser.retireProfile(owner, browser.profiles[at - 1] ?? browser.profiles[at + 1], true)
  })

  /** Changes what the user may choose of a profile, which the private one doesn't have. */
  const change = (id: ProfileId, choose: (owner: ProfileRecord) => void) => {
    const owner = profileOf(id)
    if (owner === undefined || owner.private) return
    choose(owner)
    saveProfiles()
    browser.publish()
  }

  const showProfile = (next: ProfileRecord) => {
    if (browser.overlays.shown?._tag === "Palette" && browser.overlays.shown.mod !== undefined) browser.overlays.close()
    // Set before the themes and the save below, because saveProfiles reads the shown profile from
    // the browser.
    browser.profile = next
    browser.themes = normalize({ ...browser.themes, themeId: next.themeId })
    if (!next.private) {
      browser.lastPublic = next.id
      browser.saveThemes()
    }
    saveProfiles()
  }

  return {
    newProfile: (start) => void browser.runFork(browser.profileStarts.withPermit(addProfile(start))),
    privateProfile,
    closePrivateProfile,
    deleteProfile,
    editProfile: (id, x, y) => {
      // An unknown id gives undefined, which isn't false either, so the editor opens only for a
      // public profile that exists.
      if (profileOf(id)?.private === false) {
        browser.overlays.open({ _tag: "EditProfile", id, anchor: { x, y, width: 0, height: 0 } })
      }
    },
    renameProfile: (id, typed) => {
      const name = cutName(typed, PROFILE_NAME_MAX)
      // Compared after cutting, so a blank name or one that comes out the same causes no write.
      if (name === "" || name === profileOf(id)?.name) return
      change(id, (owner) => {
        owner.name = name
      })
    },
    setProfileIcon: (id, icon) =>
      change(id, (owner) => {
        owner.icon = icon
      }),
    profileOf,
    stepProfile: (step) => {
      const { profiles, profile } = browser
      // When there is nowhere to step to, the index becomes -1, which finds no profile, and the
      // shown one stays.
      const next = profiles[profileStep(profiles.indexOf(profile), profiles.length, step) ?? -1]
      if (next !== undefined) browser.selectProfile(next)
    },
    showProfile,
    publicProfile,
    saveProfiles,
    ...themes,
    saveEverything: () => {
      browser.persistence.flush()
      browser.features.saveNow()
      // Comes before flushWrites, so that a theme change still waiting for its delay is handed
      // over in time to be written.
      flushThemes()
      browser.flushWrites()
    },
  }
}
