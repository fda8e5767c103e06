import { Effect } from "effect"
import { installWarnings } from "../../engine/extensions/install-warnings.ts"
import type { Cores } from "../cores.ts"

const ADD = 0

/** What the user is asked before an extension may do something. */
export const makeExtensionQuestions = (browser: Pick<Cores, "window">) => {
  const ask = (message: string, manifest: unknown, yes: string) => {
    const warnings = installWarnings(manifest)
    return browser.window
      .ask({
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
    approveExtensionInstall: ({ name, manifest }: { name: string; manifest: unknown }): Effect.Effect<boolean> =>
      ask(`Add “${name}”?`, manifest, "Add Extension"),
    approveExtensionPermissions: ({ name, manifest }: { name: string; manifest: unknown }): Effect.Effect<boolean> =>
      ask(`Allow “${name}” more?`, manifest, "Allow"),
  }
}
