import { randomUUID } from "node:crypto"
import { join } from "node:path"
import { ThemeId } from "@ferrune/protocol"
import { Effect } from "effect"
import { timerOn } from "../../process/timer.ts"
import type { BrowserContext } from "../context.ts"
import type { ProfileOperations } from "../operations.ts"
import { savedThemes } from "./themes.ts"

const SAVE_DELAY_MS = 300

type Themes = Pick<ProfileOperations, "changeThemes" | "saveThemes" | "newThemeId"> & {
  /** Writes themes that wait for the delay to end. */
  readonly flushThemes: () => void
}

export const makeActiveThemes = (browser: BrowserContext): Themes => {
  const timer = timerOn(browser.runFork)
  const file = join(browser.userData, savedThemes.name)
  let unsaved = false

  const flushThemes = () => {
    if (unsaved) browser.write(file, savedThemes.write(browser.themes))
    unsaved = false
  }

  const saveThemes = () => {
    unsaved = true
    timer.restart(SAVE_DELAY_MS, Effect.sync(flushThemes))
  }

  return {
    saveThemes,
    flushThemes,
    newThemeId: () => ThemeId.make(`custom-${randomUUID()}`),
    changeThemes: (next) => {
      const { profile } = browser
      if (profile.private) return
      browser.themes = next
      saveThemes()
      if (profile.themeId !== next.themeId) {
        profile.themeId = next.themeId
        browser.saveProfiles()
      }
      browser.publish()
    },
  }
}
