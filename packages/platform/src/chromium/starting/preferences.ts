import { mkdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { TAKEN_KEY_SETTINGS } from "../../keyboard/hear-taken-keys.ts"
import { keepFile } from "../keep-file.ts"
import { languagesOf } from "./languages.ts"

type Settings = { readonly [name: string]: Settings | string | number | boolean }

const settingsFor = (origin: string): Settings => ({
  profile: {
    password_manager_enabled: false,
    content_settings: { exceptions: { pointer_lock: { [`${origin},*`]: { setting: 1 } } } },
  },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  extensions: { commands: TAKEN_KEY_SETTINGS },
  translate: { enabled: false },
  download: { prompt_for_download: false },
})

const merge = (into: Record<string, unknown>, settings: Settings): Record<string, unknown> => {
  for (const [name, value] of Object.entries(settings)) {
    const known = into[name]
    const isGroup = typeof known === "object" && known !== null && !Array.isArray(known)
    into[name] = typeof value === "object" ? merge(isGroup ? (known as Record<string, unknown>) : {}, value) : value
  }
  return into
}

/** What of it is looked at here. */
type Preferences = {
  browser?: { app_window_placement?: unknown }
  intl?: { accept_languages?: unknown; selected_languages?: unknown }
  partition?: { per_host_zoom_levels?: unknown }
  profile?: {
    cookie_controls_mode?: unknown
    content_settings?: { exceptions?: Record<string, Record<string, unknown>> }
  }
}

const readPreferences = (path: string): Preferences => {
  try {
    return JSON.parse(readFileSync(path, "utf8")) as Preferences
  } catch {
    // There is none yet, or Chromium couldn't use it either.
    return {}
  }
}

/** Chromium notes there what sites asked for, private ones too. What they may do is decided without it. */
const forgetSites = ({ partition, profile }: Preferences, origin: string): void => {
  delete partition?.per_host_zoom_levels
  for (const places of Object.values(profile?.content_settings?.exceptions ?? {}))
    for (const place of Object.keys(places)) if (!place.startsWith(origin)) delete places[place]
}

/** On Linux Chromium asks sites only for languages that its package has texts in. It has its own where the system names none. */
const askForOwnLanguages = (preferences: Preferences): void => {
  if (process.platform !== "linux") return
  const languages = languagesOf(process.env)
  preferences.intl = { ...preferences.intl, accept_languages: languages, selected_languages: languages }
}

/** What Chromium must be told before it starts, without the sites that it noted. */
export const writePreferences = (profileFolder: string, origin: string): void => {
  const folder = join(profileFolder, "Default")
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const path = join(folder, "Preferences")
  const preferences = readPreferences(path)
  const before = JSON.stringify(preferences)
  // The first window would be maximised whenever the last one was, and have no size to go back to.
  delete preferences.browser?.app_window_placement
  // Frames of other sites get the cookies that they get in the installed Chromium. Older profiles hold another setting.
  delete preferences.profile?.cookie_controls_mode
  forgetSites(preferences, origin)
  askForOwnLanguages(preferences)
  const after = JSON.stringify(merge(preferences, settingsFor(origin)))
  if (after !== before) keepFile(path, after)
}
