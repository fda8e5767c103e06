/*
 * Fills the extension service of a session with fixed answers: lists are empty, lookups find
 * nothing, streams end without a value, and activating or installing fails.
 */
import { ExtensionInstallFailed, ScriptFailed, type SessionExtensions } from "@ferrune/engine"
import { Effect, Stream } from "effect"

const CAUSE = "Extensions unavailable"

export const noExtensions: SessionExtensions = {
  provider: () => undefined,
  activate: () => Effect.fail(new ScriptFailed({ cause: CAUSE })),
  list: () => [],
  has: () => false,
  ownerOf: () => undefined,
  icon: () => undefined,
  // The error carries the id, which tells the caller which install failed.
  install: (id) => Effect.fail(new ExtensionInstallFailed({ id, cause: CAUSE })),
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
