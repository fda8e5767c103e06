/*
 * Sends a catalogue line to the after-sales page with its details in the address. openAfterSales
 * checks the line, builds the link, parks the ticket with its client, saves, and only then leaves.
 */
import type { Line } from "../records/ticket.ts"
import { addressOf } from "../rules/address.ts"
import type { Till } from "../till.ts"
import { findLine } from "./lines.ts"
import { parkEntry } from "./parked-tickets.ts"
import { saveChanges } from "./save-ticket.ts"

/** Only what came from the catalogue can be altered or repaired. */
export const afterSalesEligible = ({ settings }: Till, line: Line): boolean =>
  !line.custom && !line.ext && !line.adm && !line.savBill && settings.itemOf.has(line.itemId)

const afterSalesLink = ({ settings, state }: Till, line: Line): string => {
  const item = settings.itemOf.get(line.itemId)
  const { client, ticket } = state
  // A client goes along only with both an id and a name; half of one counts as none.
  const known = client?.id && client.name ? client : null
  return addressOf("/app/pos/retouches", {
    shop: settings.boot.shop?.id,
    nouveau: "1",
    client: known?.id,
    name: known?.name,
    article: line.name.slice(0, 120),
    brand: item?.brand?.slice(0, 60),
    ref: (line.sku || item?.sku)?.slice(0, 60),
    tk: ticket?.id,
  })
}

/** Leaves for the after-sales page, which comes back to this ticket. */
export const openAfterSales = async (till: Till, lineId: string): Promise<void> => {
  const { state } = till
  const line = findLine(till, lineId)
  if (line === undefined || state.ticket === null || !afterSalesEligible(till, line)) return
  // The link is built from the client and ticket as they stand before the calls below.
  const link = afterSalesLink(till, line)
  parkEntry(till, state.ticket.id, state.client)
  till.open(null)
  // Awaited, so that the page isn't left while the save is still under way.
  await saveChanges(till)
  till.go(link)
}
