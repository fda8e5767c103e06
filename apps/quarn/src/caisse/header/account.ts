/*
 * Shows who is using the till and builds the account, staff and shop menus. The buttons that open
 * a menu name a verb and compare `state.menu` with their own menu to look pressed, so no separate
 * open flag is kept. Each menu comes after a scrim that carries its closing verb, so a tap beside
 * the menu closes it. Rows are either links, which leave the page, or verbs, which the till
 * handles in place.
 */
import { html, type Markup, NOTHING, type Piece } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import type { Shape } from "../markup/shapes.ts"
import type { StaffMember } from "../records/boot.ts"
import { addressOf } from "../rules/address.ts"
import { roleColor } from "../rules/permissions.ts"
import { firstNameOf, initialsOf } from "../rules/text.ts"
import type { Till } from "../till.ts"

/**
 * Without a colour no `--tone` is set, and the stylesheet decides. The initials are hidden from
 * assistive technology, as they would only repeat the name.
 */
export const avatar = (name: string, color?: string): Markup => html`
  <span class="pos-avatar"${color ? html` style="--tone:${color}"` : null} aria-hidden="true">${initialsOf(name)}</span>
`

export const accountButton = ({ settings, state }: Till): Markup => {
  const open = state.menu === "acct"
  return html`
    <button type="button" class="ink pos-acct${open ? " on" : ""}" data-act="acctmenu" title="${settings.operator}"
      aria-label="Compte ${settings.operator}" aria-expanded="${String(open)}">
      ${avatar(settings.operator)}<span class="wide-only">${firstNameOf(settings.operator)}</span>${glyph("caret")}
    </button>
  `
}

/**
 * Shared by the plain chip and the button, so a member looks the same whether or not there is a
 * menu behind.
 */
const staffFace = ({ name, role }: StaffMember): Piece => [
  avatar(name, roleColor(role)),
  html`<span class="pos-who"><b>${firstNameOf(name)}</b><small>${role}</small></span>`,
]

const RESERVED = "remboursements, annulations et clôture réservés au gérant et aux managers"

/** Who serves, and the way to sign in or to change places. */
export const staffChip = ({ state, settings }: Till): Markup => {
  const { staff } = state
  // A member who comes with a session gets a label that can't be tapped. `staffMenu` draws nothing
  // in the same case, so the two conditions have to stay in step.
  if (staff?.session) {
    return html`<span class="pos-staff" title="${staff.name} · ${staff.role} : ${RESERVED}">${staffFace(staff)}</span>`
  }
  if (staff) {
    const open = state.menu === "staff"
    return html`
      <button type="button" class="ink pos-staff${open ? " on" : ""}" data-act="staffmenu" aria-expanded="${String(open)}"
        title="${staff.name} · ${staff.role}">${staffFace(staff)}${glyph("caret")}</button>
    `
  }
  // With nobody signed in, the button appears only if at least one team member has a PIN. A
  // missing team counts as having none.
  if (!settings.boot.team?.some(({ hasPin }) => hasPin)) return NOTHING
  return html`
    <button type="button" class="button pos-staff signin" data-act="staffin" title="S'identifier">
      ${glyph("sign-in")}<span class="wide-only">S'identifier</span>
    </button>
  `
}

/**
 * The verb has to be one of the closing verbs that the header module registers, such as
 * `acct-close`, or a tap beside the menu would do nothing.
 */
const scrimFor = (verb: string): Markup => html`<div class="pos-menu-scrim" data-act="${verb}"></div>`

const linkRow = (address: string, shape: Shape, label: string): Markup =>
  html`<a class="ink menu-row" href="${address}">${glyph(shape)}<span>${label}</span></a>`

const verbRow = (verb: string, shape: Shape, label: string): Markup =>
  html`<button type="button" class="ink menu-row" data-act="${verb}">${glyph(shape)}<span>${label}</span></button>`

const menuHead = (face: Markup, name: string, detail: string | undefined): Markup => html`
  <header class="menu-row head">${face}<span class="pos-who"><b>${name}</b><small>${detail}</small></span></header>
`

export const accountMenu = ({ settings, environment }: Till): Markup => {
  // Read from the page at each render instead of being kept in the till's state, so it follows the
  // theme in force. The row offers the opposite: on a dark page it reads "Thème clair".
  const dark = environment.document.documentElement.getAttribute("data-theme") === "dark"
  return html`
    ${scrimFor("acct-close")}
    <div class="pos-staffmenu pos-acctmenu" data-key="acct">
      ${menuHead(avatar(settings.operator), settings.operator, "Compte Ferrune")}
      ${linkRow("/app", "dashboard", "Tableau de bord")}
      ${linkRow(addressOf("/app/pos/disposition", { shop: settings.boot.shop?.id }), "layout", "Disposition de la caisse")}
      ${verbRow("theme", dark ? "sun" : "moon", dark ? "Thème clair" : "Thème sombre")}
      ${linkRow("/auth/logout", "sign-out", "Déconnexion")}
    </div>
  `
}

export const staffMenu = ({ state }: Till): Markup => {
  const { staff } = state
  // The menu may still be marked open when the member has gone, so this is checked again here
  // rather than left to the button.
  if (!staff || staff.session) return NOTHING
  return html`
    ${scrimFor("staff-close")}
    <div class="pos-staffmenu" data-key="staff">
      ${menuHead(avatar(staff.name, roleColor(staff.role)), staff.name, staff.role)}
      ${verbRow("staff-switch", "people", "Changer d'utilisateur")}
      ${verbRow("staff-signout", "sign-out", "Se déconnecter du poste")}
    </div>
  `
}

/**
 * Keeps `embed=1` when changing shop, so that the next page opens as an embedded demo too.
 * Otherwise the parameter is undefined and doesn't appear in the address.
 */
const shopLink = ({ settings }: Till, shopId: string): string =>
  addressOf("/app/pos", { shop: shopId, embed: settings.embeddedDemo ? "1" : undefined })

export const shopMenu = (till: Till): Markup => html`
  ${scrimFor("shop-close")}
  <div class="pos-staffmenu pos-shops" data-key="shops">
    <h3>Établissements</h3>
    ${till.settings.boot.shops?.map(({ id, name, city, label }) => {
      const current = id === till.settings.boot.shop?.id
      return html`
        <a class="ink menu-row pos-shoprow${current ? " on" : ""}" href="${shopLink(till, id)}">
          ${glyph("shop")}
          <span class="pos-who"><b>${name}</b><small>${[city, label].filter(Boolean).join(" · ")}</small></span>
          ${current ? glyph("check") : null}
        </a>
      `
    })}
  </div>
`
