/*
 * Puts the profile features together into one object, which the rest of the browser reaches as
 * browser.profiles. The makers get the same browser, so one feature calls another through it
 * rather than by import. The record of the shown profile lives in this closure behind a getter and
 * a setter, and reading it before the first assignment throws.
 */
import type { Cores } from "./cores.ts"
import { makeActiveThemes } from "./profiles/active-themes.ts"
import { makeClearing } from "./profiles/clearing.ts"
import { makeExtensionButtons } from "./profiles/extension-buttons.ts"
import { makeExtensionQuestions } from "./profiles/extension-questions.ts"
import { makeProfileMaking } from "./profiles/making.ts"
import { makeManaging } from "./profiles/managing.ts"
import { makePendingClearings } from "./profiles/pending-clearings.ts"
import { makePrivateProfiles } from "./profiles/private-profile.ts"
import { makeProfileMenu } from "./profiles/profile-menu.ts"
import { makeRetiring } from "./profiles/retiring.ts"
import { makeProfileSwitching } from "./profiles/switching.ts"
import { profileVariables } from "./profiles/variables.ts"
import type { ProfileRecord } from "./state/records.ts"
import type { Settings } from "./state/settings.ts"

/** The profiles: their logins, themes, extensions and browsing data. */
export const makeProfiles = (browser: Cores, settings: Settings) => {
  // Retiring and clearing get the same instance, so that both work on one list of unfinished
  // clearings.
  const pending = makePendingClearings(browser)
  let shown: ProfileRecord | undefined
  return {
    ...profileVariables(settings),
    /** From the end of the start on there always is one. */
    get shown(): ProfileRecord {
      if (shown === undefined) throw new Error("No profile is shown yet")
      return shown
    },
    set shown(profile: ProfileRecord) {
      shown = profile
    },
    // Lets early callers ask without running into the error that the getter throws while no
    // profile is set.
    isAnyShown: () => shown !== undefined,

    ...makeProfileMaking(browser),
    ...makePrivateProfiles(browser),
    ...makeManaging(browser),
    ...makeProfileSwitching(browser),
    ...makeProfileMenu(browser),
    ...makeRetiring(browser, pending),
    ...makeClearing(browser, pending),
    ...makeActiveThemes(browser),
    ...makeExtensionButtons(browser),
    ...makeExtensionQuestions(browser),
  }
}

export type Profiles = ReturnType<typeof makeProfiles>
