/*
 * Joins the separately built groups of profile operations into one object over the same browser.
 * The groups reach one another through the browser rather than through this function. Where two
 * groups return the same name, the later spread wins.
 */
import type { BrowserContext } from "../context.ts"
import type { ProfileOperations } from "../operations.ts"
import { makeArchivedTabs } from "./archived-tabs.ts"
import { makeClearing } from "./clearing.ts"
import { makeProfileMaking } from "./making.ts"
import type { ProfileKeeping } from "./operations.ts"
import { makePendingClearings } from "./pending-clearings.ts"
import { makePrivateProfiles } from "./private-profile.ts"
import { makeProfileMenu } from "./profile-menu.ts"
import { makeRetiring } from "./retiring.ts"
import { makeProfileSwitching } from "./switching.ts"

export const makeProfileKeeping = (
  browser: BrowserContext,
): ProfileKeeping & Pick<ProfileOperations, "selectProfile"> => {
  // Made once and handed to both retiring and clearing, so that the two work on the same list.
  const pending = makePendingClearings(browser)
  return {
    ...makeProfileMaking(browser),
    ...makePrivateProfiles(browser),
    ...makeProfileSwitching(browser),
    ...makeRetiring(browser, pending),
    ...makeProfileMenu(browser),
    ...makeClearing(browser, pending),
    ...makeArchivedTabs(browser),
  }
}
