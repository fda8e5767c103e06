/*
 * Listens to the extension streams of one profile. Changes republish the window, and popups go to
 * the registered listeners along with the session and the scope they belong to.
 */
import { type ActionPopup, forEachEvent, type Session } from "@ferrune/engine"
import { Effect, type Scope, type Stream } from "effect"
import type { Cores } from "../cores.ts"
import type { ProfileRecord } from "../state/records.ts"

export type PopupListener = (session: Session, popup: ActionPopup, lifetime: Scope.Scope) => void

/** Follows a profile's extensions for as long as the profile is open. */
export const followExtensions = Effect.fnUntraced(function* (browser: Cores, owner: ProfileRecord) {
  const { extensions } = owner.session

  // The fiber is forked into the owner's scope and not the caller's, so it outlives this call and
  // stops when that scope closes.
  const follow = <Event>(events: Stream.Stream<Event>, what: string, handle: (event: Event) => void) =>
    Effect.forkIn(
      forEachEvent(events, (event) => Effect.sync(() => handle(event)), what),
      owner.scope,
      { startImmediately: true },
    )

  yield* follow(extensions.changes, "An extension change", browser.window.publish)
  if (owner.private || !browser.engine.capabilities.extensions) return
  yield* follow(extensions.popups, "An extension popup", (popup: ActionPopup) => {
    // The listeners are looked up at each popup, so one that was added after the profile opened
    // hears it as well.
    for (const listener of browser.profiles.popupListeners) listener(owner.session, popup, owner.scope)
  })
})
