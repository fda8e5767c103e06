/*
 * Handles the extension buttons of the shown profile: pinning them, clicking them, and installing
 * an extension. Pins and the state of an installation live on the profile's record, and the window
 * is published after a change so that the interface follows. Pins of a public profile are also
 * written to its folder.
 */
import type { ScriptFailed } from "@ferrune/engine"
import { CONTENT_INSET, type ExtensionInstall } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../cores.ts"
import { savedPinnedExtensions } from "../storage/saved-profile-files.ts"
import { pinnedExtensionsFile } from "./profile-files.ts"

const ANCHOR_SIZE = 32

const textOf = (cause: unknown): string => (cause instanceof Error ? cause.message : String(cause))

export const makeExtensionButtons = (browser: Cores) => {
  // Puts a new set in place of the old one. Pinning an id that is already there changes nothing,
  // since a set holds it once and in its old position.
  const setExtensionPinned = (id: string, pin: boolean) => {
    const profile = browser.profiles.shown
    const others = [...profile.pinned].filter((pinned) => pinned !== id)
    profile.pinned = new Set(pin ? [...profile.pinned, id] : others)
    if (!profile.private) {
      browser.write(pinnedExtensionsFile(profile.dir), savedPinnedExtensions.write(profile.pinned))
    }
    browser.window.publish()
  }

  return {
    setExtensionPinned,
    toggleExtensionPinned: (id: string) => setExtensionPinned(id, !browser.profiles.shown.pinned.has(id)),

    /** As a click on its button in the toolbar: it opens its popup there, or hears the click when it has none. */
    clickExtensionButton: (id: string): Effect.Effect<void, ScriptFailed> => {
      // The popup hangs from a square at the top right of the content. If the window were 1000
      // wide and the inset 8, x would be 960.
      const x = browser.window.host.contentSize().width - CONTENT_INSET - ANCHOR_SIZE
      const anchor = { x, y: CONTENT_INSET, width: ANCHOR_SIZE, height: ANCHOR_SIZE }
      const action = { id, menu: false, alignment: "bottom left", anchor } as const
      return browser.profiles.shown.session.extensions.activate(browser.window.ui.page, action)
    },

    installExtension: (id: string) => {
      const owner = browser.profiles.shown
      const { extensions } = owner.session
      // One installation at a time for each profile: while one runs, a request for any other id is
      // dropped too. A failed one doesn't block the next try.
      if (owner.extensionInstall?._tag === "Installing" || extensions.has(id)) return
      // Works on the owner taken at the start, so the outcome reaches the right profile even when
      // another is shown by then.
      const show = (install: ExtensionInstall | null) => {
        owner.extensionInstall = install
        if (!browser.window.tearingDown()) browser.window.publish()
      }
      show({ _tag: "Installing", id })
      browser.runFork(
        extensions.install(id, { ask: true }).pipe(
          Effect.match({
            onSuccess: () => show(null),
            onFailure: ({ cause }) => show({ _tag: "Failed", id, message: textOf(cause) }),
          }),
        ),
      )
    },
  }
}
