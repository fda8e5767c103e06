import { openCounterTicket } from "../ticket/current-ticket.ts"
import type { Till } from "../till.ts"

export const openFirstScreen = (till: Till): void => {
  if (till.settings.establishment.posDefaultView === "counter") openCounterTicket(till)
  else till.render()
}
