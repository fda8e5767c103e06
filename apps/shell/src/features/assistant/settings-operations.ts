/*
 * Opens the browser's settings on request, applies a theme mode, and reads or stores the
 * preferences of the shown profile. Anything that opens is put in `afterwards`, so the reply is
 * ready before the view changes. Preferences live in a map by profile id, which is written to disk
 * after each change.
 */
import { join } from "node:path"
import { type AgencyRequest, RadedPreferences, type ThemeMode } from "@ferrune/protocol"
import { Effect, Option, Schema } from "effect"
import type { Cores } from "../../core/cores.ts"
import { savedRaded } from "../../core/storage/saved-settings.ts"
import type { Operations } from "./assistant.ts"
import { done, type Operation, refused } from "./outcome.ts"

type Around = Pick<Cores, "commands" | "overlays" | "profiles" | "storage" | "userData">

const MODES: Readonly<Partial<Record<string, ThemeMode>>> = { light: "Light", dark: "Dark", auto: "Auto" }

/**
 * Text that isn't JSON and JSON of the wrong shape both give an empty option, not an error.
 */
const decode = Schema.decodeUnknownOption(Schema.fromJsonString(RadedPreferences))

const opening =
  (open: () => void): Operation =>
  () =>
    Effect.succeed({ ...done(), afterwards: open })

const preferences = Effect.fnUntraced(function* (browser: Around, { text }: AgencyRequest) {
  const { radedPreferences: all, shown: profile } = browser.profiles
  // Without text the request is a read. A profile that has stored nothing gets the JSON text
  // "null", so the value is still present.
  if (text === undefined || text === "") return done("", JSON.stringify(all.get(profile.id) ?? null))
  const chosen = Option.getOrUndefined(decode(text))
  if (chosen === undefined) return refused("Préférences invalides.")
  all.set(profile.id, chosen)
  // The whole map is written, not just the changed entry, so what the other profiles chose stays
  // in the file.
  const isSaved = yield* browser.storage.save(join(browser.userData, savedRaded.name), savedRaded.write([...all]))
  return isSaved ? done("Enregistré") : refused("Enregistrement impossible.")
})

/** The way into the browser's own settings, and what the home page remembers. */
export const settingsOperations = (
  browser: Around,
): Pick<Operations, "Theme" | "Import" | "Passwords" | "Preferences"> => {
  const openSettings = (section: "Appearance" | "Extensions") =>
    opening(() => browser.overlays.open({ _tag: "Settings", section }))
  return {
    Theme: (request) => {
      const mode = MODES[request.text ?? ""]
      // Without a known mode, as when the text is missing, the user gets to choose in the
      // settings.
      if (mode === undefined) return openSettings("Appearance")(request)
      return Effect.sync(() => {
        browser.commands.run({ _tag: "SetThemeMode", mode })
        return done()
      })
    },
    Import: opening(() => browser.commands.run({ _tag: "OpenChromiumImport" })),
    Passwords: openSettings("Extensions"),
    Preferences: (request) => preferences(browser, request),
  }
}
