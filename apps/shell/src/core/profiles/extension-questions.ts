import { Effect } from "effect"
import { installWarnings } from "../../engine/extensions/install-warnings.ts"
import type { Cores } from "../cores.ts"

const ADD = 0
const CANCEL = 1

/** What the user is asked before an extension may do something. */
export const makeExtensionQuestions = (browser: Pick<Cores, "window">) => {
  const ask = (message: string, manifest: unknown, yes: string, defaultButton: number) => {
    const warnings = installWarnings(manifest)
    return browser.window
      .ask({
        kind: "Question",
        message,
        detail: warnings.length === 0 ? "" : ["It can:", ...warnings.map((warning) => `• ${warning}`)].join("\n"),
        buttons: [yes, "Cancel"],
        defaultButton,
        cancelButton: CANCEL,
      })
      .pipe(Effect.map((button) => button === ADD))
  }

  return {
    approveExtensionInstall: ({ name, manifest }: { name: string; manifest: unknown }): Effect.Effect<boolean> =>
      ask(`Add “${name}”?`, manifest, "Add Extension", ADD),
    approveExtensionPermissions: ({ name, manifest }: { name: string; manifest: unknown }): Effect.Effect<boolean> =>
      // Extensions ask when they like, and whoever is typing just then goes on.
      ask(`Allow “${name}” more?`, manifest, "Allow", CANCEL),
  }
}
