import { join } from "node:path"
import { Effect, Exit, Scope } from "effect"
import type { Cores } from "../cores.ts"
import type { ProfileRecord } from "../state/records.ts"
import { attemptClearing, tellUncleared } from "./clearing.ts"
import type { Clearing, PendingClearings } from "./pending-clearings.ts"
import { PROFILES_FILE } from "./saved-profiles.ts"

export const makeRetiring = (browser: Cores, pending: PendingClearings) => {
  const leaveWindow = (target: ProfileRecord, reopenable: boolean) => {
    for (const { id } of target.order) browser.tabs.close(id, reopenable)
    if (browser.window.peek?.owner === target) browser.overlays.closeIfShowing("Peek")
    for (const little of browser.window.littleWindows.values()) if (little.owner === target) little.window.close()
    browser.profiles.all = browser.profiles.all.filter((profile) => profile !== target)
    browser.window.publish()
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

  const retirePublic = Effect.fnUntraced(function* (target: ProfileRecord): Effect.fn.Return<void> {
    const clearing: Clearing = {
      profile: target.id,
      deleted: true,
      since: 0,
      history: true,
      cookies: true,
      cache: true,
    }
    // The clearing first, or a kill could leave its folder for good; the list next, or it could be back with nothing in it.
    yield* pending.add(clearing)
    yield* browser.storage.save(join(browser.userData, PROFILES_FILE), browser.profiles.text())
    const cleared = yield* clearSession(target)
    endExtensions(target)
    yield* Scope.close(target.scope, Exit.void)
    // The default profile's folder holds the others.
    if (target.dir !== browser.userData) yield* browser.storage.removeDirectory(target.dir)
    if (cleared) yield* pending.settle(clearing)
    else yield* tellUncleared(browser, target)
  })

  return {
    /** Takes a profile out of the window and clears what its session kept; `next` is shown in its place. */
    retire: Effect.fn("Browser.retireProfile")(function* (
      target: ProfileRecord,
      next: ProfileRecord | undefined,
      reopenable: boolean,
    ): Effect.fn.Return<void> {
      const { shown: overlay } = browser.overlays
      if (overlay?._tag === "EditProfile" && overlay.id === target.id) browser.overlays.close()
      if (target === browser.profiles.shown && next !== undefined) browser.profiles.select(next)
      leaveWindow(target, reopenable)
      yield* target.private ? retirePrivate(target) : retirePublic(target)
    }),
  }
}
