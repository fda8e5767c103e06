import { randomUUID } from "node:crypto"
import { join } from "node:path"
import { ThemeId } from "@ferrune/protocol"
import { Effect } from "effect"
import { timerOn } from "../../process/timer.ts"
import type { Cores } from "../cores.ts"
import { type SavedThemes, savedThemes } from "./themes.ts"

const SAVE_DELAY_MS = 300

export const makeActiveThemes = (browser: Cores) => {
  const timer = timerOn(browser.runFork)
  const file = join(browser.userData, savedThemes.name)
  let unsaved = false

  /** Writes themes that wait for the delay to end. */
  const flushThemes = () => {
    if (unsaved) browser.write(file, savedThemes.write(browser.profiles.themes))
    unsaved = false
  }

  const saveThemes = () => {
    unsaved = true
    timer.restart(SAVE_DELAY_MS, Effect.sync(flushThemes))
  }

  return {
    saveThemes,
    flushThemes,
    newThemeId: (): ThemeId => ThemeId.make(`custom-${randomUUID()}`),
    /** Takes the themes on, the active one for the shown profile too, which must be a public one. */
    changeThemes: (next: SavedThemes) => {
      const profile = browser.profiles.shown
      if (profile.private) return
      browser.profiles.themes = next
      saveThemes()
      if (profile.themeId !== next.themeId) {
        profile.themeId = next.themeId
        browser.profiles.save()
      }
      browser.window.publish()
    },
  }
}
