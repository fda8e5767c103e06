/*
 * Checks the cleaning up of temporary folders by the process id in their names.
 */
import { spawnSync } from "node:child_process"
import { existsSync, mkdirSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Effect } from "effect"
import { expect, test } from "vitest"
import { privateFolder, removeLeftFolders } from "./private-folders.ts"

test("folders that a killed browser left are removed, and those in use stay", async () => {
  // The spawned process has ended once this returns, so its id stands for a browser that is gone.
  const { pid } = spawnSync(process.execPath, ["--version"])
  const left = join(tmpdir(), `vesk-import-${pid}-left`)
  mkdirSync(left)
  // This folder carries the id of the running test, so the removal must spare it. It is looked up
  // inside the scope, and is gone after the scope closes.
  const used = await Effect.runPromise(
    privateFolder("vesk-import").pipe(
      Effect.tap(removeLeftFolders),
      Effect.map((folder) => [folder, existsSync(folder)] as const),
      Effect.scoped,
    ),
  )
  expect([existsSync(left), used[1], existsSync(used[0])]).toEqual([false, true, false])
  rmSync(left, { recursive: true, force: true })
})
