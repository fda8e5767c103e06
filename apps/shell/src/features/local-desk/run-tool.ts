/*
 * Runs a program without a shell and gives its trimmed output; a failed exit, the timeout or
 * output beyond the limit fails the effect.
 */
import { execFile } from "node:child_process"
import { Effect } from "effect"

const MOST_OUTPUT_BYTES = 16_384

/** What a program prints, without the space around it. */
export const runTool = (
  program: string,
  args: ReadonlyArray<string>,
  patienceMillis: number,
): Effect.Effect<string, Error> =>
  Effect.callback((resume) => {
    const limits = { timeout: patienceMillis, killSignal: "SIGKILL", maxBuffer: MOST_OUTPUT_BYTES } as const
    const tool = execFile(program, args, limits, (failure, output) =>
      resume(failure ? Effect.fail(failure) : Effect.succeed(output.trim())),
    )
    // Interrupting the effect ends the program as well.
    return Effect.sync(() => tool.kill())
  })
