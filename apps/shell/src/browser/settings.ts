/*
 * Loads the saved layout, themes, profiles and agent setting side by side and joins them into the
 * settings a start needs. Where the environment says whether agent control is on, that wins and
 * the saved setting isn't read. The address bar's place is adjusted last, as it depends on whether
 * the window buttons are drawn.
 */
import { normalizeAddressBar } from "@ferrune/protocol"
import { Effect } from "effect"
import { agentControlOf } from "../environment.ts"
import { PROFILES_FILE, readableProfiles, readProfiles } from "../profiles/saved-profiles.ts"
import { loadSaved } from "../storage/saved-file.ts"
import { savedLayout } from "../storage/saved-layout.ts"
import { savedAgent } from "../storage/saved-settings.ts"
import { Storage } from "../storage/storage.ts"
import { savedThemes } from "../themes.ts"

/** What the user-data folder says before anything is shown. */
export const loadSettings = Effect.fnUntraced(function* (userData: string, drawnButtons: boolean) {
  const storage = yield* Storage
  const saved = yield* Effect.all(
    {
      prefs: loadSaved(storage, userData, savedLayout),
      themes: loadSaved(storage, userData, savedThemes),
      profiles: loadSaved(storage, userData, {
        name: PROFILES_FILE,
        readable: readableProfiles,
        // Kept as text for now: `readProfiles` also needs the theme id, which is known only when
        // the loads running beside this one are done.
        read: (text) => text,
      }),
      agent: Effect.flatMap(agentControlOf(process.env), (enabled) =>
        enabled === undefined ? loadSaved(storage, userData, savedAgent) : Effect.succeed({ enabled }),
      ),
    },
    { concurrency: "unbounded" },
  )
  return {
    prefs: { ...saved.prefs, addressBar: normalizeAddressBar(saved.prefs.addressBar, drawnButtons) },
    themes: saved.themes,
    profiles: readProfiles(saved.profiles, saved.themes.themeId),
    agentEnabled: saved.agent.enabled,
  }
})

export type Settings = Effect.Success<ReturnType<typeof loadSettings>>
