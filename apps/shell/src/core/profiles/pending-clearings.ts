import { join } from "node:path"
import { Effect, Schema } from "effect"
import type { Cores } from "../cores.ts"
import { listFile } from "../storage/saved-file.ts"
import { SavedProfileId } from "./saved-profiles.ts"

const Clearing = Schema.Struct({
  profile: SavedProfileId,
  /** The profile itself is gone, and everything that its session kept is to go. */
  deleted: Schema.Boolean,
  since: Schema.Finite,
  /** When it was asked for: what was visited later stays, however late it is finished. */
  until: Schema.optionalKey(Schema.Finite),
  history: Schema.Boolean,
  cookies: Schema.Boolean,
  cache: Schema.Boolean,
})
export type Clearing = typeof Clearing.Type

/** A damaged one asks for nothing: its backup would ask for the last clearing once more. */
const savedClearings = { ...listFile("pending-clearings.json", Clearing), readable: () => "Whole" as const }

/** What the user wants cleared and isn't yet, so that it is not forgotten when the browser ends before. */
export interface PendingClearings {
  /** Once, before anything is cleared. */
  readonly load: Effect.Effect<ReadonlyArray<Clearing>>
  readonly add: (clearing: Clearing) => Effect.Effect<void>
  readonly settle: (clearing: Clearing, left?: Clearing) => Effect.Effect<void>
}

export const makePendingClearings = ({ storage, userData }: Cores): PendingClearings => {
  const file = join(userData, savedClearings.name)
  let pending: ReadonlyArray<Clearing> = []

  const change = (next: ReadonlyArray<Clearing>) =>
    Effect.suspend(() => {
      pending = next
      return Effect.asVoid(storage.save(file, savedClearings.write(pending)))
    })

  return {
    load: Effect.map(storage.load(file, savedClearings.readable), (text) => {
      pending = savedClearings.read(text)
      return pending
    }),
    add: (clearing) => Effect.suspend(() => change([...pending, clearing])),
    settle: (clearing, left) =>
      Effect.suspend(() => change(pending.flatMap((entry) => (entry === clearing ? (left ?? []) : entry)))),
  }
}
