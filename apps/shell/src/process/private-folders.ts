import { mkdtemp, readdir, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { isRunning } from "@ferrune/platform"
import { Effect } from "effect"

const remove = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 3 })

/** A temporary folder that other users of this machine can't open, for as long as the scope lasts. */
export const privateFolder = (name: "vesk-import" | "vesk-arc" | "ferrune-capture") =>
  Effect.acquireRelease(
    Effect.tryPromise({
      try: () => mkdtemp(join(tmpdir(), `${name}-${process.pid}-`)),
      catch: (cause) => cause,
    }),
    (folder) => Effect.promise(() => remove(folder)),
  )

const OWNER = /^(?:vesk-import|vesk-arc|ferrune-capture)-(\d+)-/

/** A browser that was killed left its folders behind. */
export const removeLeftFolders = Effect.promise(async () => {
  for (const name of await readdir(tmpdir())) {
    const owner = OWNER.exec(name)?.[1]
    if (owner === undefined || isRunning(Number(owner))) continue
    await remove(join(tmpdir(), name)).catch((cause: unknown) => console.error(`${name} was left behind`, cause))
  }
})
