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
  type ProfileIcon,
  ProfileId,
  profileStep,
} from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../cores.ts"
import type { ProfileRecord } from "../state/records.ts"
import { privateExtensionsRoot } from "./profile-files.ts"
import { encodeSavedProfiles, PROFILES_FILE, type ProfileMeta, savedProfilesOf } from "./saved-profiles.ts"
import { normalize } from "./themes.ts"

const DELETE = 0

const deleteQuestion = (name: string): MessageBox => ({
  kind: "Warning",
  message: `Delete “${name}”?`,
  detail: "Its tabs close, and its cookies, history and extensions are deleted. This cannot be undone.",
  buttons: ["Delete Profile", "Cancel"],
  defaultButton: 1,
  cancelButton: 1,
})

/** What a new profile shows at first. */
interface ProfileStart {
  readonly name: string
  readonly url: string
}

export const makeManaging = (browser: Cores) => {
  const get = (id: ProfileId): ProfileRecord | undefined => browser.profiles.all.find((profile) => profile.id === id)
  const publicProfiles = (): ReadonlyArray<ProfileRecord> => browser.profiles.all.filter((profile) => !profile.private)
  const privateProfile = (): ProfileRecord | undefined => browser.profiles.all.find((profile) => profile.private)

  const publicProfile = (): ProfileRecord => {
    if (!browser.profiles.shown.private) return browser.profiles.shown
    const all = publicProfiles()
    return all.find(({ id }) => id === browser.profiles.lastPublic) ?? all[0] ?? browser.profiles.shown
  }

  /** The public ones, as their file holds them. */
  const text = (): string => {
    const { all, shown, lastPublic } = browser.profiles
    return encodeSavedProfiles(savedProfilesOf(all, shown.id, lastPublic))
  }

  const save = () => browser.write(join(browser.userData, PROFILES_FILE), text())

  const nextProfile = (name?: string): ProfileMeta => {
    const all = browser.profiles.all
    return {
      id: ProfileId.make(randomUUID()),
      name: name ?? nextProfileName(all.map((profile) => profile.name)),
      themeId: nextProfileTheme(all.map(({ themeId }) => themeId)),
      icon: nextProfileIcon(all.map(({ icon }) => icon)),
    }
  }

  const addProfile = Effect.fnUntraced(function* (start?: ProfileStart) {
    const { owner, ready } = yield* browser.profiles.start(nextProfile(start?.name))
    yield* Effect.forkIn(ready, owner.scope)
    if (browser.window.tearingDown()) return
    browser.profiles.select(owner)
    if (start) browser.tabs.open(owner, start.url, true, "Today")
    else browser.overlays.openPalette("NewTab")
  })

  const closePrivate: Effect.Effect<void> = Effect.gen(function* () {
    const owner = privateProfile()
    if (owner === undefined || browser.window.tearingDown()) return
    const leaves = yield* Effect.promise(() => browser.tabs.mayClose(owner.order.map(({ id }) => id)))
    if (!leaves || privateProfile() !== owner || browser.window.tearingDown()) return
    browser.downloads.forgetPrivate(owner.id)
    yield* browser.profiles.retire(owner, publicProfile(), false)
    yield* browser.storage.removeDirectory(join(privateExtensionsRoot(browser.userData), owner.id))
  }).pipe(Effect.withSpan("Browser.closePrivateProfile"))

  const mayDelete = (owner: ProfileRecord) =>
    owner.id !== DEFAULT_PROFILE_ID && publicProfiles().length > 1 && browser.profiles.all.includes(owner)

  const deleteProfile = Effect.fn("Browser.deleteProfile")(function* (owner: ProfileRecord): Effect.fn.Return<void> {
    if (owner.private) return yield* closePrivate
    if (!mayDelete(owner)) return
    const answer = yield* browser.window.ask(deleteQuestion(owner.name))
    if (answer !== DELETE || !mayDelete(owner) || browser.window.tearingDown()) return
    const at = browser.profiles.all.indexOf(owner)
    browser.archives.close(owner.id)
    yield* browser.profiles.retire(owner, browser.profiles.all[at - 1] ?? browser.profiles.all[at + 1], true)
  })

  /** Changes what the user may choose of a profile, which the private one doesn't have. */
  const change = (id: ProfileId, choose: (owner: ProfileRecord) => void) => {
    const owner = get(id)
    if (owner === undefined || owner.private) return
    choose(owner)
    save()
    browser.window.publish()
  }

  const show = (next: ProfileRecord) => {
    if (browser.overlays.shown?._tag === "Palette" && browser.overlays.shown.mod !== undefined) browser.overlays.close()
    browser.profiles.shown = next
    browser.profiles.themes = normalize({ ...browser.profiles.themes, themeId: next.themeId })
    if (!next.private) {
      browser.profiles.lastPublic = next.id
      browser.profiles.saveThemes()
    }
    save()
  }

  return {
    /** Without a start it gets the next free name, and the user is asked what to open. */
    openNew: (start?: ProfileStart) => void browser.runFork(browser.profiles.starts.withPermit(addProfile(start))),
    privateProfile,
    closePrivate,
    delete: deleteProfile,
    edit: (id: ProfileId, x: number, y: number) => {
      if (get(id)?.private === false) {
        browser.overlays.open({ _tag: "EditProfile", id, anchor: { x, y, width: 0, height: 0 } })
      }
    },
    rename: (id: ProfileId, typed: string) => {
      const name = cutName(typed, PROFILE_NAME_MAX)
      if (name === "" || name === get(id)?.name) return
      change(id, (owner) => {
        owner.name = name
      })
    },
    setIcon: (id: ProfileId, icon: ProfileIcon) =>
      change(id, (owner) => {
        owner.icon = icon
      }),
    get,
    step: (step: 1 | -1) => {
      const { all, shown } = browser.profiles
      const next = all[profileStep(all.indexOf(shown), all.length, step) ?? -1]
      if (next !== undefined) browser.profiles.select(next)
    },
    show,
    publicProfile,
    publicProfiles,
    text,
    save,
    /** Writes the tabs and settings that wait to be saved before it returns, for when the browser is about to end. */
    saveEverything: () => {
      browser.persistence.flush()
      browser.features.saveNow()
      browser.profiles.flushThemes()
      browser.flushWrites()
    },
  }
}
