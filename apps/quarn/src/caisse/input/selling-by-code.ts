/*
 * Carries out what a code asks for: attaches a card's customer, sells an item or variant, or opens
 * the voucher exchange. The functions that take text answer at once whether it was theirs, so that
 * callers can try the next meaning. A card's customer comes later from the register, and the
 * ticket may have changed by then.
 */
import { attachClient, clientOf } from "../customers/attached-client.ts"
import type { ClientRecord } from "../records/client.ts"
import type { RegisterReply } from "../register/register-client.ts"
import { addressOf } from "../rules/address.ts"
import { openCounterTicket } from "../ticket/current-ticket.ts"
import { addItemLine } from "../ticket/lines.ts"
import type { Till } from "../till.ts"
import { type CodeTarget, cardCodeOf, codeLookup, giftCodeOf } from "./codes.ts"

type ClientReply = Omit<RegisterReply, "client"> & { readonly client?: ClientRecord }

const attachByCard = async (till: Till, code: string): Promise<void> => {
  // Held from before the request, to be compared once the answer is there.
  const { ticket } = till.state
  let reply: ClientReply
  try {
    // A card code may hold any character after its prefix, so it is encoded: an "&" would
    // otherwise end the parameter.
    reply = (await till.register.ask(`/api/clients?lite=1&card=${encodeURIComponent(code)}`)).j as ClientReply
  } catch {
    till.toast("Carte de fidélité : pas de réponse, réessayez", "error")
    return
  }
  if (!reply.ok || !reply.client) {
    till.toast(reply.message || "Carte de fidélité inconnue dans cet établissement", "error")
    return
  }
  // Compared by id. If there was no ticket at the scan, one opened in the meantime gets the
  // customer.
  if (ticket !== null && till.state.ticket?.id !== ticket.id) {
    till.toast(`${reply.client.name} n’a pas été rattaché : la note a changé entre-temps`, "error")
    return
  }
  if (till.state.ticket === null) openCounterTicket(till)
  attachClient(till, clientOf(till, reply.client))
  if (till.state.sheet?.kind === "client") till.state.sheet = null
  till.render()
  till.toast(`${reply.client.name} rattaché à la note`, "success")
}

/** Whether the text is a loyalty card; its customer then comes by itself. */
export const attachClientByCard = (till: Till, text: unknown): boolean => {
  const code = cardCodeOf(text)
  if (code !== null) void attachByCard(till, code)
  // True means that the text has the shape of a card, not that its customer was found; a failed
  // request is told by a notice.
  return code !== null
}

/** A gift voucher is exchanged on a page of its own. */
export const openGiftExchange = (till: Till, text: unknown): boolean => {
  const code = giftCodeOf(text)
  if (code === null) return false
  till.go(addressOf("/app/pos/echange", { shop: till.settings.boot.shop?.id, gift: code }))
  return true
}

const sell = (till: Till, { item, variant }: CodeTarget): void => {
  if (till.state.ticket === null) openCounterTicket(till)
  till.state.view = "order"
  // An add-on that takes the item replaces both the choice of a variant and the new line.
  if (till.addOns.takes("takeItem", item, variant)) return
  // An item's own code doesn't say which variant is meant, so the sheet asks; a variant's code
  // adds its line directly.
  if (variant === null && item.variants?.length) till.open({ kind: "variant", itemId: item.id })
  else addItemLine(till, item, { variant })
}

/** Takes a scanned or typed code: a card, an item, a gift voucher. Answers whether it was any. */
export const sellByCode = (till: Till, text: unknown): boolean => {
  if (attachClientByCard(till, text)) return true
  const target = codeLookup(till, text)
  if (target !== undefined) {
    sell(till, target)
    return true
  }
  // Vouchers count in a boutique alone. Add-ons come last and get the text as it was typed, not
  // normalised.
  return (till.settings.boutique && openGiftExchange(till, text)) || till.addOns.takes("scan", String(text ?? ""))
}
