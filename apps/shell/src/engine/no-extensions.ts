/*
 * Fills the extension service of a session with fixed answers: questions find nothing, streams end
 * without a value, and activating or installing fails with a typed error.
 */
import { ExtensionInstallFailed, ScriptFailed, type SessionExtensions } from "@ferrune/engine"
import { Effect, Stream } from "effect"

const UNAVAILABLE = "Extensions unavailable"

/** The extensions of a session whose engine has none. */
export const noExtensions: SessionExtensions = {
  provider: () => undefined,
  activate: () => Effect.fail(new ScriptFailed({ cause: UNAVAILABLE })),
  list: () => [],
  has: () => false,
  icon: () => undefined,
  install: (id) => Effect.fail(new ExtensionInstallFailed({ id, cause: UNAVAILABLE })),
  // Does nothing rather than fail, as there is nothing to remove.
  uninstall: () => {},
  changes: Stream.empty,
  tabAdded: () => {},
  tabSelected: () => {},
  tabRemoved: () => {},
  popups: Stream.empty,
  sidePanels: Stream.empty,
  menuItems: () => [],
  logs: () => [],
}
