/*
 * Handles the InstallCommandLineTool action by choosing, at each call, between linking the tool
 * and explaining where it is. A packaged copy on macOS runs the installer, then reports success,
 * failure or nothing after a cancellation. Other packaged copies get a message box with the tool's
 * own path, and an unpackaged copy is told that it has no command. The action starts the chosen
 * effect through runFork and returns nothing to its caller.
 */
import { join } from "node:path"
import type { MessageBox } from "@ferrune/engine"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { Feature } from "../../core/feature.ts"
import { CLI_LINK, installTool } from "./install-tool.ts"

const MCP_ADD_COMMAND = "claude mcp add vesk -- vesk mcp"
/**
 * An index into the buttons of the success box below, so reordering them means changing this and
 * cancelButton too.
 */
const COPY = 0

const NOT_PACKAGED: MessageBox = {
  kind: "Info",
  message: "The vesk command comes with the installed app",
  detail:
    "This copy runs from its source, which has no such command. Programs can connect without it: README.md tells how.",
}

const usedFrom = (place: string, first: string): string =>
  `It is at ${place}. ${first} lists what it does. To give Claude Code Ferrune's tools, run:\n\n${MCP_ADD_COMMAND}`

type Means = Pick<Cores, "desktop" | "window" | "runFork">

export const commandLineToolOf = ({ desktop, runFork, window }: Means, platform: string = process.platform) => {
  const tool = join(desktop.resourcesPath, platform === "win32" ? "vesk.exe" : "vesk")

  const tellDone = Effect.gen(function* () {
    const answer = yield* window.ask({
      kind: "Info",
      message: "The vesk command line tool is installed",
      detail: usedFrom(CLI_LINK, "“vesk --help”"),
      buttons: ["Copy MCP Command", "Done"],
      defaultButton: COPY,
      cancelButton: 1,
    })
    if (answer === COPY) yield* Effect.promise(() => desktop.writeText(MCP_ADD_COMMAND))
  })

  // A link that was already right also counts as success, so asking again shows the same box with
  // its copy button.
  const install = installTool(tool).pipe(
    Effect.andThen(tellDone),
    Effect.catchTags({
      CliInstallFailed: ({ message }) =>
        window.ask({ kind: "Warning", message: "The vesk command line tool was not installed", detail: message }),
      CliInstallCancelled: () => Effect.void,
    }),
  )

  const help = () => {
    // This comes before the platform check, so that a copy run from source on macOS never reaches
    // the installer.
    if (!desktop.isPackaged) return window.ask(NOT_PACKAGED)
    if (platform === "darwin") return install
    const detail = usedFrom(tool, "Add its folder to your PATH, then “vesk --help”")
    return window.ask({ kind: "Info", message: "The vesk command comes with Ferrune", detail })
  }

  return { actions: { InstallCommandLineTool: () => void runFork(help()) } } satisfies Feature
}
