/*
 * Translates a profile's preferences between the flat strings in memory and one structured value,
 * in both directions. Reading and writing share the keys of `keysOf` and the same schema, so what
 * one writes the other finds. Lists are kept as text joined by vertical bars, so an entry that
 * holds a bar would come back as two.
 */
import { RadedPreferences } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { listAt, type Memory, type MemoryChanges } from "../memory.ts"

const decode = Schema.decodeUnknownOption(RadedPreferences)

const NONE: RadedPreferences = { density: "normal", hidden: [], widgets: [], library: [] }

const keysOf = (profile: string) => ({
  density: `ferrune.look.${profile}.density`,
  hidden: `ferrune.hidden.${profile}`,
  widgets: `ferrune.widgets.${profile}`,
  library: `ferrune.library.${profile}`,
})

/** What the profile chose for its home page; something unknown in it leaves nothing of it. */
export const storedPreferences = (memory: Memory, profile: string): RadedPreferences => {
  const keys = keysOf(profile)
  const stored = {
    density: memory[keys.density] ?? NONE.density,
    hidden: listAt(memory, keys.hidden),
    widgets: listAt(memory, keys.widgets),
    library: listAt(memory, keys.library),
  }
  return Option.getOrElse(decode(stored), () => NONE)
}

/** How preferences from another device are remembered here; unknown ones aren't. */
export const preferenceChanges = (profile: string, preferences: unknown): MemoryChanges => {
  const keys = keysOf(profile)
  const chosen = Option.getOrUndefined(decode(preferences))
  // No changes at all, rather than defaults, so that what is already stored stays. An emptied list
  // is written as an empty string, which `listAt` reads back as an empty list.
  return chosen === undefined
    ? {}
    : {
        [keys.density]: chosen.density,
        [keys.hidden]: chosen.hidden.join("|"),
        [keys.widgets]: chosen.widgets.join("|"),
        [keys.library]: chosen.library.join("|"),
      }
}
