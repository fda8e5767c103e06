import { asksForStaff, openStaffSignIn } from "../sheets/staff-sign-in.ts"
import { openCounterTicket } from "../ticket/current-ticket.ts"
import type { Till } from "../till.ts"
import { followDeepLink } from "./deep-links.ts"

export const openFirstScreen = (till: Till): void => {
  if (till.settings.establishment.posDefaultView === "counter") openCounterTicket(till)
  else till.render()
  try {
    followDeepLink(till)
  } catch (error) {
    // The address may come from anywhere; the till opens all the same.
    reportError(error)
  }
  if (asksForStaff(till)) openStaffSignIn(till)
}
