import type { ProfileId } from "@ferrune/protocol"
import { Effect, Fiber } from "effect"
import type { Cores } from "../cores.ts"
import type { StartedProfile } from "./making.ts"
import type { SavedProfiles } from "./saved-profiles.ts"
import { normalize } from "./themes.ts"

const SESSIONS_DEADLINE = "10 seconds"

/** The first pages must not load before the extensions that watch over them. */
const waitForSessions = Effect.fnUntraced(function* (started: ReadonlyArray<StartedProfile>) {
  const finishing = yield* Effect.forEach(started, ({ owner, ready }) => Effect.forkIn(ready, owner.scope))
  yield* Effect.timeoutOption(Fiber.awaitAll(finishing), SESSIONS_DEADLINE)
})

/** Starts the saved profiles and shows the one that was shown last. */
export const startProfiles = Effect.fn("Browser.startProfiles")(function* (
  browser: Cores,
  { profiles, active }: SavedProfiles,
) {
  const started = yield* Effect.forEach(profiles, browser.profiles.start)
  const owners = started.map(({ owner }) => owner)
  const shown = owners.find(({ id }) => id === active) ?? owners[0]
  if (shown === undefined) return yield* Effect.die(new Error("There is no profile to show"))
  browser.profiles.shown = shown
  browser.profiles.lastPublic = shown.id
  browser.profiles.themes = normalize({ ...browser.profiles.themes, themeId: shown.themeId })
  yield* waitForSessions(started)
})

/** Brings back the tabs of each profile, asleep, and shows the active one. Gives those whose file wasn't whole. */
export const restoreProfiles = Effect.fn("Browser.restoreProfiles")(function* (browser: Cores) {
  const incomplete = new Set<ProfileId>()
  for (const profile of browser.profiles.all) {
    if (!(yield* browser.persistence.restore(profile))) incomplete.add(profile.id)
    if (profile === browser.profiles.shown && profile.activeTabId !== null) browser.tabs.showActive(profile)
    else browser.window.publish()
  }
  browser.persistence.finishRestoring()
  return incomplete
})
