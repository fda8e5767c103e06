import type { Session, SessionExtensions, SessionFailed } from "@ferrune/engine"
import { Effect } from "effect"

/** The same profile in both engines. */
export interface Halves {
  readonly chromium: Session
  readonly webKit: Session
}

/** Extensions run in Chromium, and know its pages alone. */
const extensionsOf = (extensions: SessionExtensions): SessionExtensions => ({
  ...extensions,
  tabAdded: (page, window) => page.id > 0 && extensions.tabAdded(page, window),
  tabSelected: (page) => page.id > 0 && extensions.tabSelected(page),
  tabRemoved: (page) => page.id > 0 && extensions.tabRemoved(page),
  menuItems: (page, request) => (page.id > 0 ? extensions.menuItems(page, request) : []),
})

/** The second runs whatever becomes of the first. */
const both = (first: Effect.Effect<void, SessionFailed>, second: Effect.Effect<void, SessionFailed>) =>
  Effect.flatMap(Effect.exit(first), (exit) =>
    Effect.andThen(Effect.exit(second), (other) => Effect.andThen(exit, other)),
  )

/** Chromium's session, which clears what both engines keep. */
export const hybridSession = ({ chromium, webKit }: Halves): Session => ({
  ...chromium,
  extensions: extensionsOf(chromium.extensions),
  clearData: (origin) => both(chromium.clearData(origin), webKit.clearData(origin)),
  clearSiteData: both(chromium.clearSiteData, webKit.clearSiteData),
  clearCache: both(chromium.clearCache, webKit.clearCache),
})
