import { type InstalledMod, MOD_STATE_LIMIT, ModManifest, ModSurface, modProblem } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import { listOf } from "../../core/storage/readability.ts"
import type { SavedFile } from "../../core/storage/saved-file.ts"

export interface SavedMod extends InstalledMod {
  /** What the mod's frames share, where that outlasts the browser. */
  readonly shared?: string
}

const Entry = Schema.Struct({
  manifest: ModManifest,
  enabled: Schema.Boolean,
  hidden: Schema.optionalKey(Schema.Array(ModSurface)),
  shared: Schema.optionalKey(Schema.Unknown),
})

const decodeEntry = Schema.decodeUnknownOption(Entry, { onExcessProperty: "error" })

/** Whether a text may be shared among a mod's frames: JSON, and not too long. */
export const isSharedState = (text: unknown): text is string => {
  if (typeof text !== "string" || text.length > MOD_STATE_LIMIT) return false
  try {
    JSON.parse(text)
    return true
  } catch {
    return false
  }
}

/** What of a mod is written down. */
const savedMod = ({ manifest, enabled, hidden, shared }: Omit<SavedMod, "shared"> & { shared?: unknown }) => ({
  manifest,
  enabled,
  ...(hidden !== undefined && { hidden }),
  ...(manifest.ui?.state === "profile" && isSharedState(shared) && { shared }),
})

const { read, readable } = listOf((entry) =>
  Option.map(
    Option.filter(decodeEntry(entry), ({ manifest }) => modProblem(manifest) === null),
    (mod): SavedMod => savedMod(mod),
  ),
)

export const savedMods: SavedFile<ReadonlyArray<SavedMod>> = {
  name: "mods.json",
  // The last of two with one name wins, in the place of the first.
  read: (text) => [...new Map(read(text).map((mod) => [mod.manifest.id, mod])).values()],
  readable,
  write: (mods) => JSON.stringify(mods.map(savedMod)),
}
