/*
 * Reads the saved layout, themes, profiles, raded preferences and agent switch and joins them into
 * one value. The reads run side by side. Only once all are done are the parts that depend on each
 * other settled: the profiles are read with the theme id that was loaded, and the address bar is
 * fitted to `drawnButtons`.
 */
import { normalizeAddressBar } from "@ferrune/protocol"
import { Effect } from "effect"
import { agentControlOf } from "../../process/environment.ts"
import { PROFILES_FILE, readableProfiles, readProfiles } from "../profiles/saved-profiles.ts"
import { savedThemes } from "../profiles/themes.ts"
import { loadJudged, loadSaved } from "../storage/saved-file.ts"
import { savedLayout } from "../storage/saved-layout.ts"
import { savedAgent, savedRaded } from "../storage/saved-settings.ts"
import { Storage } from "../storage/storage.ts"

/** What the user-data folder says before anything is shown. */
export const loadSettings = Effect.fnUntraced(function* (userData: string, drawnButtons: boolean) {
  const storage = yield* Storage
  const saved = yield* Effect.all(
    {
      layout: loadJudged(storage, userData, savedLayout),
      themes: loadJudged(storage, userData, savedThemes),
      profiles: loadJudged(storage, userData, {
        name: PROFILES_FILE,
        readable: readableProfiles,
        // Passed on as plain text, because `readProfiles` also needs the theme id, which comes
        // from a read running at the same time.
        read: (text) => text,
      }),
      raded: loadSaved(storage, userData, savedRaded),
      agent: Effect.flatMap(agentControlOf(process.env), (enabled) =>
        enabled === undefined ? loadSaved(storage, userData, savedAgent) : Effect.succeed({ enabled }),
      ),
    },
    { concurrency: "unbounded" },
  )
  // `raded` and `agent` come from `loadSaved`, which gives the bare value, so they have no `whole`
  // to report in `readWhole`.
  const { layout, themes, profiles } = saved
  return {
    prefs: { ...layout.value, addressBar: normalizeAddressBar(layout.value.addressBar, drawnButtons) },
    themes: themes.value,
    profiles: readProfiles(profiles.value, themes.value.themeId),
    raded: saved.raded,
    readWhole: { layout: layout.whole, themes: themes.whole, profiles: profiles.whole },
    agentEnabled: saved.agent.enabled,
  }
})

export type Settings = Effect.Success<ReturnType<typeof loadSettings>>
