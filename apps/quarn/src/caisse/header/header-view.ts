/*
 * Lays out the bar at the top of the till, with the brand, the tabs, the clock and the buttons at
 * the side, and picks the menu to show over the screen. All of it is worked out anew from settings
 * and state at each render, and nothing is kept here. A tap goes out as a `data-act` verb; its
 * handler changes `state.view` or `state.menu`, and the next render shows the result. Add-on
 * parts, such as the waiting tab and the modules drawer, come in through `till.slot`.
 */
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import type { Shape } from "../markup/shapes.ts"
import { connectionPill } from "../register/connection-pill.ts"
import { clockText } from "../start/timers.ts"
import type { View } from "../state.ts"
import type { Till } from "../till.ts"
import { accountButton, accountMenu, shopMenu, staffChip, staffMenu } from "./account.ts"
import { logo } from "./logo.ts"

const isBrandMode = ({ environment }: Till): boolean =>
  environment.document.documentElement.getAttribute("data-brand") === "ferrune"

const brandButton = (till: Till): Markup => {
  const { boot, establishment } = till.settings
  // With one shop or none, the button gets neither the caret nor the verb, so it only shows the
  // name and has nothing to open.
  const several = (boot.shops?.length ?? 0) > 1
  return html`
    <button type="button" class="pos-brand${several ? " ink switch-shop" : ""}" ${several ? html`data-act="shopmenu"` : null}>
      ${logo(isBrandMode(till))}
      <span class="pos-who">
        <b>${boot.shop?.name || establishment.name}${several ? glyph("caret") : null}</b>
        <small>${boot.shop?.city || establishment.tagline}</small>
      </span>
    </button>
  `
}

/** A tab of the header. Without a ticket there is nothing to order or to pay. */
export const tab = ({ state }: Till, view: View, label: string, shape: Shape, badge: Markup | null = null): Markup => {
  const current = state.view === view
  // The same rule as in `showTab`, which refuses these two views without a ticket. Change both
  // together, or a tab will look usable and do nothing.
  const disabled = state.ticket === null && (view === "order" || view === "pay")
  return html`
    <button type="button" class="pos-tab" data-act="tab:${view}" data-on="${current ? 1 : 0}" aria-label="${label}"
      aria-current="${current ? "page" : "false"}" ${disabled ? html`disabled aria-disabled="true"` : null}>
      ${glyph(shape)}<span class="pos-tab-label">${label}</span>${badge}
    </button>
  `
}

const articleBadge = ({ state }: Till): Markup | null => {
  // Adds up quantities, not lines: a line of 2 and one of 3 give 5. Without a ticket the count is
  // 0 and there is no badge.
  const count = state.ticket?.lines.reduce((sum, { qty }) => sum + qty, 0) ?? 0
  return count > 0 ? html`<span class="badge" aria-label="${count} articles">${count}</span>` : null
}

const tabs = (till: Till): Markup => {
  // `tabs` is renamed because this function already has that name.
  const { tabs: labels, features, retail, boot } = till.settings
  const web = boot.ext?.tillopt?.web
  return html`
    <nav class="pos-tabs" aria-label="Navigation principale">
      ${tab(till, "floor", labels.home, features.floor ? "grid" : "bag")}
      ${retail ? till.slot("waitingTab") : null}
      ${tab(till, "order", labels.order, "receipt", articleBadge(till))}
      ${tab(till, "pay", labels.pay, "wallet")}
      ${web?.href ? html`<a class="pos-tab" href="${web.href}">${web.label}</a>` : null}
    </nav>
  `
}

const serviceButton = ({ settings, state }: Till): Markup => {
  const { shiftOpen, shiftOpened } = settings.words
  // A register that reports no shift counts as closed. Both buttons send the same `service` verb,
  // so its handler has to find out for itself which way to go.
  return state.register.shift?.open
    ? html`
        <button type="button" class="button pos-shift on" data-act="service" title="${shiftOpened} · clôturer">
          <span class="cd"></span><span class="wide-only">${shiftOpened}</span>
        </button>
      `
    : html`
        <button type="button" class="button pos-shift off" data-act="service" title="${shiftOpen}" aria-label="${shiftOpen}">
          ${glyph("power")}<span class="wide-only">${shiftOpen}</span>
        </button>
      `
}

const modulesButton = ({ state }: Till): Markup => {
  const open = state.menu === "apps"
  return html`
    <button type="button" class="button pos-apps-btn${open ? " on" : ""}" data-act="apps" title="Tous les modules"
      aria-label="Modules" aria-expanded="${String(open)}">${glyph("grid")}<span class="wide-only">Modules</span></button>
  `
}

export const headerView = (till: Till): Markup => html`
  <header class="pos-top">
    ${brandButton(till)}
    ${tabs(till)}
    <div class="pos-side">
      ${connectionPill(till)}<span class="wide-only" id="pos-clock">${clockText()}</span>
      ${serviceButton(till)}${staffChip(till)}${modulesButton(till)}${accountButton(till)}
    </div>
  </header>
`

/** The menu or drawer that is open over the screen. */
export const openMenu = (till: Till): Markup => {
  // These are functions, not markup, so only the menu that is open gets built. A new kind of menu
  // needs its entry here, otherwise the lookup below finds nothing to call.
  const menus = {
    apps: () => till.slot("modulesDrawer"),
    acct: () => accountMenu(till),
    shop: () => shopMenu(till),
    staff: () => staffMenu(till),
  }
  return till.state.menu === null ? NOTHING : menus[till.state.menu]()
}
