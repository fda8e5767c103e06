/*
 * Draws the customer of the ticket in two sizes: a compact chip in the ticket's head and a roomier
 * box on the payment screen. Both read till.state.client on each call and offer only a button to
 * find a customer while it is null. Nothing here changes state; the buttons carry data-act names
 * that the customers module maps to verbs. The avatar and tier tag are shared with the search
 * list, so they take a name and a tier and not a whole till customer.
 */
import { avatar } from "../header/account.ts"
import { html, type Markup } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import type { Client, LoyaltyTier } from "../records/client.ts"
import { counted, firstNameOf } from "../rules/text.ts"
import type { Till } from "../till.ts"
import { brandsText, profileText, sizesText, sizeValues } from "./profile.ts"

/**
 * Avatar colour for a customer without a tier.
 */
const NO_TIER = "#697489"

export const clientAvatar = ({ name, tier }: Pick<Client, "name" | "tier">): Markup =>
  avatar(name, tier?.color ?? NO_TIER)

/**
 * Gives null, which draws nothing, when loyalty is off or the customer has reached no tier.
 */
export const tierTag = ({ settings }: Till, tier: LoyaltyTier | null): Markup | null =>
  settings.loyalty.enabled && tier ? html`<span class="tier" style="--tone:${tier.color}">${tier.name}</span>` : null

const removeButton = html`
  <button type="button" class="ink icon-button" data-act="client-clear" aria-label="Retirer le client">${glyph("close")}</button>
`

/** What a boutique shows in place of the points: what fits the customer. */
const boutiqueFace = ({ name, profile }: Client): { readonly title: string; readonly line: string } | null => {
  // For sizes haut M and pointure 38 with brands Lin and Coton, the title lists everything, while
  // the line is just "Tailles M · 38". Brands reach the line only when there are no sizes.
  const [sizes, brands] = [sizesText(profile), brandsText(profile)]
  if (sizes === "" && brands === "") return null
  const title = [name, sizes, brands && `Marques : ${brands}`].filter(Boolean).join(" · ")
  return { title, line: sizes === "" ? brands : `Tailles ${sizeValues(profile)}` }
}

/** Whose ticket it is, in its head. */
export const clientChip = (till: Till): Markup => {
  const { client } = till.state
  const { boutique, loyalty } = till.settings
  if (client === null) {
    return html`
      <button type="button" class="ink client-chip" data-act="client-open" title="Rattacher un client fidélité">
        ${glyph("user-plus")}<span class="wide-only">Client</span>
      </button>
    `
  }
  // A null face, in a boutique too when neither sizes nor brands are known, falls back to points
  // and the tier tag.
  const face = boutique ? boutiqueFace(client) : null
  const line = face?.line ?? (loyalty.enabled ? `${client.points} pts` : "")
  return html`
    <span class="client-chip with">
      <button type="button" class="ink" data-act="client-open" title="${face?.title ?? client.name} · changer le client">
        ${clientAvatar(client)}
        <span class="pos-who wide-only"><b>${firstNameOf(client.name)}</b>${line ? html`<small>${line}</small>` : null}</span>
        ${face === null ? tierTag(till, client.tier) : null}
      </button>
      ${removeButton}
    </span>
  `
}

/** The same on the payment screen, where there is room. */
export const payClientBox = (till: Till): Markup => {
  const { client } = till.state
  const { boutique, loyalty } = till.settings
  if (client === null) {
    return html`
      <button type="button" class="button pay-client" data-act="client-open">${glyph("user-plus")}Ajouter un client</button>
    `
  }
  // Zero visits gets its own wording instead of a count.
  const visits = client.visits === 0 ? "Première visite" : counted(client.visits, "visite")
  // Unlike the chip, this box shows the profile in addition to points and tier, not in their
  // place.
  const profile = boutique ? profileText(client) : ""
  return html`
    <div class="pay-client with">
      ${clientAvatar(client)}
      <span class="pay-client-who">
        <b>${client.name}</b>${tierTag(till, client.tier)}
        <small>${loyalty.enabled ? `${client.points} pts de fidélité · ` : ""}${visits}</small>
        ${profile ? html`<small>${profile}</small>` : null}
      </span>
      ${removeButton}
    </div>
  `
}
