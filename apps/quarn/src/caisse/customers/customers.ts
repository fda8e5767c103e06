/*
 * Registers everything about a ticket's customer with the till: places on the screen, sheets,
 * verbs and inputs. The dispatcher splits a data-act value at its first colon and calls the verb
 * found here with the rest as its argument. Creating a customer is wrapped in small functions so
 * that this argument is never taken for the force flag.
 */
import type { Client } from "../records/client.ts"
import type { TillModule } from "../till.ts"
import { attachClient } from "./attached-client.ts"
import { clientChip, payClientBox } from "./client-chip.ts"
import { clientPicker, openClientSearch, pickClient, typeClientQuery } from "./client-search.ts"
import {
  attachDuplicate,
  createClient,
  leaveNewClient,
  newClientForm,
  newClientInputs,
  openNewClient,
} from "./new-client.ts"
import { clearRedemption, openRedeem, redeemBox, redeemSheet, setRedemption } from "./redemption.ts"

/** The customer of a ticket, and what their points are worth. */
export const customers: TillModule = {
  slots: { clientChip, payClient: payClientBox, redemption: redeemBox },
  sheets: {
    // One sheet has two faces: the form while sheet.create is set, the search otherwise.
    client: (till, sheet) => (sheet.create ? newClientForm(till, sheet.create) : clientPicker(till, sheet)),
    redeem: redeemSheet,
  },
  verbs: {
    "client-open": openClientSearch,
    "client-pick": pickClient,
    "client-new": openNewClient,
    "client-newback": leaveNewClient,
    "client-create": (till) => createClient(till),
    "client-forcenew": (till) => createClient(till, true),
    "client-usedup": attachDuplicate,
    "client-passage": (till) => {
      attachClient(till, null)
      till.open(null)
    },
    "client-clear": (till) => {
      // attachClient changes only state, so the screen has to be drawn again here.
      attachClient(till, null)
      till.render()
    },
    "redeem-open": openRedeem,
    "redeem-set": setRedemption,
    "redeem-clear": clearRedemption,
  },
  inputs: { "client-q": typeClientQuery, ...newClientInputs },
  // An undefined client is turned into null, the one value that stands for no customer.
  api: (till) => ({ setClient: (client: Client | null) => attachClient(till, client ?? null) }),
}
