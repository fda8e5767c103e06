/*
 * Plays five pulses to a shell script that stands in for the helper and copies its input to a
 * file, once as on Linux and once as on macOS.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { HapticPattern } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it, vi } from "vitest"
import { makeHaptics } from "./haptics.ts"

it("gives the helper the newest pulses in its own words, and does without one elsewhere", async () => {
  const folder = mkdtempSync(join(tmpdir(), "ferrune-haptics-"))
  const [program, heard] = [join(folder, "haptics"), join(folder, "heard")]
  writeFileSync(program, `#!/bin/sh\nexec cat > "${heard}"\n`)
  chmodSync(program, 0o755)
  // One more than can wait, so the first "Generic" has to give way.
  const patterns: ReadonlyArray<HapticPattern> = ["Generic", "Alignment", "LevelChange", "Generic", "Alignment"]
  const play = (platform: NodeJS.Platform, wait: () => Promise<unknown>) =>
    Effect.gen(function* () {
      const { commands } = yield* makeHaptics(platform, program)
      for (const pattern of patterns) commands.PlayHaptic({ _tag: "PlayHaptic", pattern })
      yield* Effect.promise(wait)
    }).pipe(Effect.scoped, Effect.runPromise)

  await play("linux", async () => {})
  // The script would have created the file on starting, so its absence shows that it never ran.
  expect(() => readFileSync(heard)).toThrow()
  // The helper writes in its own time, so the file is read again until the four lines are there.
  await play("darwin", () =>
    vi.waitFor(() => expect(readFileSync(heard, "utf8")).toBe("alignment\nlevel\ngeneric\nalignment\n")),
  )
  rmSync(folder, { recursive: true })
})
