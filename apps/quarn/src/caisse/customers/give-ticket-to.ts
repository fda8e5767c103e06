import type { ClientRecord } from "../records/client.ts"
import type { Till } from "../till.ts"
import { attachClient, clientOf } from "./attached-client.ts"

/** The user chose a customer for the ticket. */
export const giveTicketTo = (till: Till, record: ClientRecord, news = ""): void => {
  attachClient(till, clientOf(till, record))
  till.toast(`${news}${record.name} rattaché à la note`, "success")
}
