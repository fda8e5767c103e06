/*
 * Builds the pair of commands that change a profile's preferences: one writes them to this
 * device's memory, the other sends them to the assistant as JSON. Both carry the same merged
 * value.
 */
import { command } from "@ferrune/interface/runtime"
import type { RadedPreferences } from "@ferrune/protocol"
import { askAssistant } from "../assistant-client.ts"
import type { Memory } from "../memory.ts"
import { remember } from "../memory.ts"
import type { Place } from "../place.ts"
import { preferenceChanges, storedPreferences } from "./preferences.ts"

type Saving = { readonly place: Pick<Place, "profile" | "scope" | "tab">; readonly preferences: RadedPreferences }

const Save = command("workspace/SavePreferences", {
  run: async ({ place, preferences }: Saving) => {
    await askAssistant({ place, request: { op: "Preferences", text: JSON.stringify(preferences) } })
  },
})

/** Changes what the profile chose, on this device and on those that it is synchronised with. */
export const changePreferences = (
  { profile, scope, tab }: Place,
  memory: Memory,
  change: Partial<RadedPreferences>,
) => {
  // What `change` leaves out comes from memory, so a whole set is written and sent. A list in
  // `change` replaces the stored one and isn't merged with it.
  const preferences = { ...storedPreferences(memory, profile), ...change }
  return [
    remember(preferenceChanges(profile, preferences)),
    Save({ place: { profile, scope, tab }, preferences }),
  ] as const
}
