/*
 * Shows the private profile, making it first when there is none. A new one gets a random id, has
 * its folder sealed in storage before the profile is made, and starts from nothing saved. The
 * look-up runs at the request and again under the shared start permit, so two quick requests end
 * with one profile.
 */
import { randomUUID } from "node:crypto"
import { PRIVATE_THEME_ID, ProfileId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../cores.ts"
import { profileDir } from "./profile-files.ts"
import { NOTHING_SAVED } from "./profile-record.ts"
import type { ProfileMeta } from "./saved-profiles.ts"

const PRIVATE_PROFILE_NAME = "Private"

export const privateProfileId = (suffix: string): ProfileId => ProfileId.make(`private-${suffix}`)

export const privateProfileMeta = (id: ProfileId): ProfileMeta => ({
  id,
  name: PRIVATE_PROFILE_NAME,
  themeId: PRIVATE_THEME_ID,
  icon: { _tag: "Glyph", name: "moon" },
})

export const makePrivateProfiles = (browser: Cores) => {
  const make = Effect.gen(function* () {
    // Only eight hex digits of the UUID are kept, which gives an id such as private-1a2b3c4d.
    const meta = privateProfileMeta(privateProfileId(randomUUID().slice(0, 8)))
    browser.storage.seal(profileDir(browser.userData, meta.id))
    const { owner, ready } = yield* browser.profiles.make(meta, NOTHING_SAVED, true)
    yield* Effect.forkIn(ready, owner.scope)
    // The window may have begun to close while the profile was being made, and then nothing is
    // selected or opened.
    if (browser.window.tearingDown()) return
    browser.profiles.select(owner)
    browser.overlays.openPalette("NewTab")
  })

  const show = (): boolean => {
    const existing = browser.profiles.privateProfile()
    if (existing !== undefined) browser.profiles.select(existing)
    return existing !== undefined
  }

  return {
    /** Shows the private profile, which it makes when there is none. */
    openPrivate: () => {
      // Another request may make it while this one waits for its turn.
      if (!show())
        browser.runFork(browser.profiles.starts.withPermit(Effect.suspend(() => (show() ? Effect.void : make))))
    },
  }
}
