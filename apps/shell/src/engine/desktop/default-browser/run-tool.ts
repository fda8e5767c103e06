import { execFile } from "node:child_process"
import { Effect } from "effect"

export interface ToolAnswer {
  readonly output: string
  readonly succeeded: boolean
}

export type RunTool = (command: string, ...args: ReadonlyArray<string>) => Effect.Effect<ToolAnswer>

/** They are scripts of a thousand small commands. */
const TIMEOUT_MS = 60_000

/** Runs one of the system's own tools to its end. One that isn't there has not succeeded. */
export const runTool: RunTool = (command, ...args) =>
  Effect.callback((resume) => {
    execFile(command, args, { timeout: TIMEOUT_MS }, (failure, output) =>
      resume(Effect.succeed({ output, succeeded: failure === null })),
    )
  })
