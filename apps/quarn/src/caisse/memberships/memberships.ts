import type { TillModule } from "../till.ts"
import { addMembershipDue, membershipSheet, openMemberships, typeMembershipQuery } from "./membership-sheet.ts"
import { putAsideForClient } from "./put-aside.ts"

/** What the till does for other pages of the back office: members' dues, and articles that wait for their customer. */
export const memberships: TillModule = {
  sheets: { adh: membershipSheet },
  verbs: { "adh-open": openMemberships, "adh-add": addMembershipDue, "bq-hold": putAsideForClient },
  inputs: { "adh-q": typeMembershipQuery },
}
