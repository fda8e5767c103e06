import { type ActionPopup, forEachEvent } from "@ferrune/engine"
import { Effect, type Stream } from "effect"
import type { BrowserContext } from "../context.ts"
import type { ProfileRecord } from "../state/records.ts"

/** Follows a profile's extensions for as long as the profile is open. */
export const followExtensions = Effect.fnUntraced(function* (browser: BrowserContext, owner: ProfileRecord) {
  const { extensions } = owner.session

  const follow = <Event>(events: Stream.Stream<Event>, what: string, handle: (event: Event) => void) =>
    Effect.forkIn(
      forEachEvent(events, (event) => Effect.sync(() => handle(event)), what),
      owner.scope,
      { startImmediately: true },
    )

  yield* follow(extensions.changes, "An extension change", browser.publish)
  if (owner.private || !browser.engine.capabilities.extensions) return
  yield* follow(extensions.popups, "An extension popup", (popup: ActionPopup) => {
    for (const listener of browser.popupListeners) listener(owner.session, popup, owner.scope)
  })
})
