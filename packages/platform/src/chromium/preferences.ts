import { mkdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { TAKEN_KEY_SETTINGS } from "../keyboard/hear-taken-keys.ts"
import { keepFile } from "./keep-file.ts"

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

const readSettings = (path: string): Record<string, unknown> => {
  try {
    return JSON.parse(readFileSync(path, "utf8")) as Record<string, unknown>
  } catch {
    // There is none yet, or Chromium couldn't use it either.
    return {}
  }
}

/** What Chromium must be told before it starts. */
export const writePreferences = (profileFolder: string, origin: string): void => {
  const folder = join(profileFolder, "Default")
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const path = join(folder, "Preferences")
  const settings = readSettings(path)
  const before = JSON.stringify(settings)
  // The first window would be maximised whenever the last one was, and have no size to go back to.
  delete (settings.browser as Record<string, unknown> | undefined)?.app_window_placement
  // Frames of other sites get the cookies that they get in the installed Chromium. Older profiles hold another setting.
  delete (settings.profile as Record<string, unknown> | undefined)?.cookie_controls_mode
  // Nothing could set these back, and they name sites that may have been private.
  delete (settings.partition as Record<string, unknown> | undefined)?.per_host_zoom_levels
  const after = JSON.stringify(merge(settings, settingsFor(origin)))
  if (after !== before) keepFile(path, after)
}
