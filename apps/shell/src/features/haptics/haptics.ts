/*
 * Feeds trackpad pulses as lines of text to a helper program's standard input. The command only
 * puts a line in a short queue and returns; on macOS a background fiber starts the helper and
 * writes the lines one at a time. Elsewhere the queue has no reader.
 */
import { spawn } from "node:child_process"
import { join } from "node:path"
import type { Writable } from "node:stream"
import type { HapticPattern } from "@ferrune/protocol"
import { Effect, Queue } from "effect"
import type { Feature } from "../../core/feature.ts"

const BACKLOG = 4

const LINES = { Alignment: "alignment\n", LevelChange: "level\n", Generic: "generic\n" } satisfies Record<
  HapticPattern,
  string
>

const startHelper = (program: string) =>
  Effect.acquireRelease(
    Effect.callback<Writable, Error>((resume) => {
      const helper = spawn(program, { stdio: ["pipe", "ignore", "ignore"] })
      // It may end at any moment, and then takes no more lines.
      helper.stdin.on("error", () => {})
      // Spawning may still fail after `spawn` has returned, so the pipe is handed over only on
      // this event.
      helper.once("spawn", () => resume(Effect.succeed(helper.stdin)))
      helper.once("error", (error) => resume(Effect.fail(error)))
    }),
    (lines) => Effect.sync(() => lines.destroy()),
  )

const write = (lines: Writable, line: string) =>
  Effect.callback<void>((resume) => {
    // The callback also comes when the write failed. Its error is ignored, so the feed goes on.
    lines.write(line, () => resume(Effect.void))
  })

/** Short pulses of the trackpad, which only a helper program on macOS can give. */
export const makeHaptics = Effect.fn("makeHaptics")(function* (
  platform: NodeJS.Platform = process.platform,
  program = join(import.meta.dirname, "haptics"),
) {
  // A full queue drops its oldest line, so a slow helper never plays a long row of late pulses.
  const waiting = yield* Queue.sliding<string>(BACKLOG)
  const feed = Effect.gen(function* () {
    const lines = yield* startHelper(program)
    while (true) yield* write(lines, yield* Queue.take(waiting))
  }).pipe(
    Effect.catchCause((cause) => Effect.logWarning("Haptics are off: the helper did not run", cause)),
    Effect.scoped,
  )
  if (platform === "darwin") yield* Effect.forkScoped(feed)
  return {
    commands: { PlayHaptic: ({ pattern }) => void Queue.offerUnsafe(waiting, LINES[pattern]) },
  } satisfies Feature
})
