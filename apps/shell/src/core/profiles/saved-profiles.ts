/*
 * Reads, judges and writes the list of profiles. Reading decodes the outer object first and each
 * profile on its own after that, so one damaged entry doesn't cost the others. The result holds at
 * least one profile, and its active id names one of them. Writing goes through `savedProfilesOf`,
 * which drops private profiles, and then `encodeSavedProfiles`.
 */
import { DEFAULT_PROFILE_ID, ProfileIcon, ProfileId, ThemeId } from "@ferrune/protocol"
import { Option, Schema } from "effect"
import type { ProfileRecord } from "../state/records.ts"
import type { Readable } from "../storage/readability.ts"
import { decodeJson } from "../storage/saved-file.ts"

export const PROFILES_FILE = "profiles.json"

// The id names the folder that deleting the profile removes.
const isFolderName = (id: string) => id !== "" && id !== "." && id !== ".." && !/[/\\\0]/.test(id)
/**
 * Refuses an empty id, "." and "..", and any id with a slash, a backslash or a null character, so
 * that a profile can't name a folder outside its own place.
 */
export const SavedProfileId = ProfileId.check(Schema.makeFilter(isFolderName))

const ProfileMeta = Schema.Struct({
  id: SavedProfileId,
  name: Schema.String,
  themeId: ThemeId,
  icon: ProfileIcon,
})
export type ProfileMeta = typeof ProfileMeta.Type

export interface SavedProfiles {
  readonly profiles: ReadonlyArray<ProfileMeta>
  readonly active: ProfileId
}

/**
 * Entries stay unknown here, or a single bad one would make the whole text unreadable. `active`
 * may be missing or of any type.
 */
const decodeProfiles = decodeJson(
  Schema.Struct({ profiles: Schema.Array(Schema.Unknown), active: Schema.optionalKey(Schema.Unknown) }),
)
const decodeMeta = Schema.decodeUnknownOption(ProfileMeta)

/** Of two profiles with one id, the first. */
const validProfiles = (entries: ReadonlyArray<unknown>): ReadonlyArray<ProfileMeta> => {
  const profiles = new Map<ProfileId, ProfileMeta>()
  for (const meta of entries.flatMap((entry) => Option.toArray(decodeMeta(entry)))) {
    if (!profiles.has(meta.id)) profiles.set(meta.id, meta)
  }
  return [...profiles.values()]
}

const firstProfile = (themeId: ThemeId): ProfileMeta => ({
  id: DEFAULT_PROFILE_ID,
  name: "Personnel",
  themeId,
  icon: { _tag: "Glyph", name: "home" },
})

export const readProfiles = (text: string | undefined, themeId: ThemeId): SavedProfiles => {
  const saved = Option.getOrUndefined(decodeProfiles(text))
  // The default stands in when no entry is valid, which covers missing text, broken JSON and an
  // empty list alike.
  const [first = firstProfile(themeId), ...others] = validProfiles(saved?.profiles ?? [])
  const profiles = [first, ...others]
  return { profiles, active: (profiles.find(({ id }) => id === saved?.active) ?? first).id }
}

export const readableProfiles: Readable = (text) =>
  Option.match(decodeProfiles(text), {
    onNone: () => "Unreadable",
    // An invalid or repeated entry makes the counts differ: two profiles with the id "a" give one
    // valid of two stored, hence "Partial". An active id that names no profile still counts as
    // "Whole", as long as it is a string.
    onSome: ({ profiles, active }) =>
      typeof active === "string" && validProfiles(profiles).length === profiles.length ? "Whole" : "Partial",
  })

export const encodeSavedProfiles = ({ profiles, active }: SavedProfiles): string =>
  JSON.stringify({
    profiles: profiles.map(({ id, name, themeId, icon }) => ({ id, name, themeId, icon })),
    active,
  })

/** The public profiles; while the private one is shown, the next start shows the last public one. */
export const savedProfilesOf = (
  profiles: ReadonlyArray<Pick<ProfileRecord, "private"> & ProfileMeta>,
  shown: ProfileId,
  lastPublic: ProfileId,
): SavedProfiles => {
  const kept = profiles.filter((profile) => !profile.private)
  // With the private profile shown and "b" the last public one, `shown` isn't among the kept, so
  // "b" is written; if "b" is gone too, the first kept profile is.
  const active = [shown, lastPublic].find((id) => kept.some((profile) => profile.id === id)) ?? kept[0]?.id ?? shown
  return { profiles: kept.map(({ id, name, themeId, icon }) => ({ id, name, themeId, icon })), active }
}
