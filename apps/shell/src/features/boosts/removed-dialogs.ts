import type { Page } from "@ferrune/engine"
import { Effect } from "effect"
import { REMOVED_DIALOGS_SCRIPT } from "./document-scripts.ts"

/** The world of these scripts, out of reach of the page's own. */
export const BOOSTS_WORLD = 1042

/** A modal dialog keeps the rest of its page out of reach even when hidden, so those that a boost hides are closed. */
export const closeRemovedDialogs = (page: Page): Effect.Effect<void> =>
  Effect.ignore(page.runIsolated(BOOSTS_WORLD, REMOVED_DIALOGS_SCRIPT))
