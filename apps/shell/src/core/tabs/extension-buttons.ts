/*
 * Gives the shell its operations for extension buttons: pinning, clicking, installing from
 * settings and asking before an install or a wider permission. Pins and the progress of an install
 * live on the profile, so a change is stored there first and then published to the window. Both
 * approval operations go through one question, whose detail comes from the extension's manifest.
 */
import { CONTENT_INSET, type ExtensionInstall } from "@ferrune/protocol"
import { Effect } from "effect"
import { installWarnings } from "../../engine/extensions/install-warnings.ts"
import type { BrowserContext } from "../context.ts"
import type { SiteOperations } from "../operations.ts"
import { pinnedExtensionsFile } from "../profiles/profile-files.ts"
import { savedPinnedExtensions } from "../storage/saved-profile-files.ts"

type ExtensionButtons = Pick<
  SiteOperations,
  | "setExtensionPinned"
  | "toggleExtensionPinned"
  | "clickExtensionButton"
  | "installExtensionFromSettings"
  | "approveExtensionInstall"
  | "approveExtensionPermissions"
>

/**
 * Index of the confirming button in `buttons` below. The answer is compared with it, so that
 * button must stay first.
 */
const ADD = 0
const ANCHOR_SIZE = 32

const textOf = (cause: unknown): string => (cause instanceof Error ? cause.message : String(cause))

export const makeExtensionButtons = (browser: BrowserContext): ExtensionButtons => {
  // Puts a new set in place of the old one. Pinning an id that is already there keeps its
  // position, since a set ignores duplicates.
  const setExtensionPinned = (id: string, pin: boolean) => {
    const { profile } = browser
    const others = [...profile.pinned].filter((pinned) => pinned !== id)
    profile.pinned = new Set(pin ? [...profile.pinned, id] : others)
    // A private profile's pins stay in memory and are not written to its directory.
    if (!profile.private) {
      browser.write(pinnedExtensionsFile(profile.dir), savedPinnedExtensions.write(profile.pinned))
    }
    browser.publish()
  }

  // Yields true for the confirming button alone, so Cancel counts as a refusal. Without warnings
  // the detail is empty, and the "It can:" heading is left out too.
  const ask = (message: string, manifest: unknown, yes: string) => {
    const warnings = installWarnings(manifest)
    return browser.desktop
      .ask(browser.window, {
        kind: "Question",
        message,
        detail: warnings.length === 0 ? "" : ["It can:", ...warnings.map((warning) => `• ${warning}`)].join("\n"),
        buttons: [yes, "Cancel"],
        defaultButton: ADD,
        cancelButton: 1,
      })
      .pipe(Effect.map((button) => button === ADD))
  }

  return {
    setExtensionPinned,
    toggleExtensionPinned: (id) => setExtensionPinned(id, !browser.profile.pinned.has(id)),

    clickExtensionButton: (id) => {
      // Places a square against the right edge, one inset in. With a content width of 1000 and an
      // inset of 8, x is 1000 - 8 - 32 = 960.
      const x = browser.window.contentSize().width - CONTENT_INSET - ANCHOR_SIZE
      const anchor = { x, y: CONTENT_INSET, width: ANCHOR_SIZE, height: ANCHOR_SIZE }
      const action = { id, menu: false, alignment: "bottom left", anchor } as const
      return browser.profile.session.extensions.activate(browser.ui.page, action)
    },

    installExtensionFromSettings: (id) => {
      // Held for the whole install, so that the outcome lands on the profile that began it,
      // whatever `browser.profile` is by then.
      const owner = browser.profile
      const { extensions } = owner.session
      // One install runs at a time in a profile: a second request is dropped, even for another id.
      // A Failed state does not block, so the user can try again.
      if (owner.extensionInstall?._tag === "Installing" || extensions.has(id)) return
      const show = (install: ExtensionInstall | null) => {
        owner.extensionInstall = install
        if (!browser.tearingDown()) browser.publish()
      }
      // Set before the fork, so that the guard above already sees it on the next click.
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

    approveExtensionInstall: ({ name, manifest }) => ask(`Add “${name}”?`, manifest, "Add Extension"),
    approveExtensionPermissions: ({ name, manifest }) => ask(`Allow “${name}” more?`, manifest, "Allow"),
  }
}
