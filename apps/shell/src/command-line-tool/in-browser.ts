/*
 * Offers the action that installs the command line tool and tells the user how it went. Success
 * leads to a dialog that can copy the command for adding the MCP server, a failure to a warning
 * with its message, and a cancelled installation to nothing.
 */
import { join } from "node:path"
import { Effect } from "effect"
import type { BrowserContext } from "../browser/context.ts"
import type { Feature } from "../feature.ts"
import { installTool } from "./install-tool.ts"

const MCP_ADD_COMMAND = "claude mcp add vesk -- vesk mcp"
/**
 * The index of the copy button in `buttons`; both have to change together. Dismissing the dialog
 * gives 1, the same as "Done".
 */
const COPY = 0

export const commandLineToolOf = ({ desktop, window, runFork }: BrowserContext) => {
  const tellDone = Effect.gen(function* () {
    const answer = yield* desktop.ask(window, {
      kind: "Info",
      message: "The vesk command line tool is installed",
      buttons: ["Copy MCP Command", "Done"],
      defaultButton: 1,
      cancelButton: 1,
    })
    if (answer === COPY) yield* Effect.promise(() => desktop.writeText(MCP_ADD_COMMAND))
  })

  const tellFailure = (detail: string) =>
    desktop.ask(window, { kind: "Warning", message: "The vesk command line tool was not installed", detail })

  return {
    actions: {
      InstallCommandLineTool: () =>
        void runFork(
          installTool(join(desktop.resourcesPath, "vesk")).pipe(
            Effect.andThen(tellDone),
            Effect.catchTags({
              CliInstallFailed: ({ message }) => tellFailure(message),
              CliInstallCancelled: () => Effect.void,
            }),
          ),
        ),
    },
  } satisfies Feature
}
