import { Effect, Exit, Scope } from "effect"
import type { BrowserContext } from "../context.ts"
import type { ProfileRecord } from "../state/records.ts"
import { attemptClearing, tellUncleared } from "./clearing.ts"
import type { ProfileKeeping } from "./operations.ts"
import type { Clearing, PendingClearings } from "./pending-clearings.ts"

export const makeRetiring = (
  browser: BrowserContext,
  pending: PendingClearings,
): Pick<ProfileKeeping, "retireProfile"> => {
  const leaveWindow = (target: ProfileRecord, reopenable: boolean) => {
    for (const { id } of target.order) browser.close(id, reopenable)
    if (browser.peek?.owner === target) browser.overlays.closeIfShowing("Peek")
    for (const little of browser.razaziVavs.values()) if (little.owner === target) little.window.close()
    browser.profiles = browser.profiles.filter((profile) => profile !== target)
    browser.saveProfiles()
    browser.publish()
  }

  /** With what they stored outside the profile's folder. */
  const endExtensions = ({ session: { extensions } }: ProfileRecord) => {
    for (const { id } of extensions.list()) extensions.uninstall(id)
  }

  const clearSession = Effect.fnUntraced(function* ({ session }: ProfileRecord) {
    const data = yield* attemptClearing(session.clearData(), "Could not clear a profile's data")
    const cache = yield* attemptClearing(session.clearCache, "Could not clear a profile's cache")
    return data && cache
  })

  const retirePrivate = Effect.fnUntraced(function* (target: ProfileRecord) {
    yield* clearSession(target)
    endExtensions(target)
    yield* Scope.close(target.scope, Exit.void)
  })

  const retirePublic = Effect.fnUntraced(function* (target: ProfileRecord) {
    const clearing: Clearing = {
      profile: target.id,
      deleted: true,
      since: 0,
      history: true,
      cookies: true,
      cache: true,
    }
    yield* pending.add(clearing)
    const cleared = yield* clearSession(target)
    endExtensions(target)
    yield* Scope.close(target.scope, Exit.void)
    // The default profile's folder holds the others.
    if (target.dir !== browser.userData) yield* browser.storage.removeDirectory(target.dir)
    if (cleared) yield* pending.settle(clearing)
    else yield* tellUncleared(browser, target)
  })

  return {
    retireProfile: Effect.fn("Browser.retireProfile")(function* (target, next, reopenable) {
      const { shown: overlay } = browser.overlays
      if (overlay?._tag === "EditProfile" && overlay.id === target.id) browser.overlays.close()
      if (target === browser.profile && next !== undefined) browser.selectProfile(next)
      leaveWindow(target, reopenable)
      yield* target.private ? retirePrivate(target) : retirePublic(target)
    }),
  }
}
