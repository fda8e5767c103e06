/*
 * Draws the drawer that leads from the till to the pages of the back office. The groups of rows
 * are filtered by what the establishment has and what the role may see, and the rest become links.
 * On start it also publishes the access check on the window, where the shortcuts look it up.
 */
import { html, type Markup } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import type { Till, TillModule } from "../till.ts"
import { isManager, moduleAccess } from "./module-access.ts"
import { type ModuleGroup, type ModuleRow, moduleGroups } from "./module-rows.ts"

/**
 * A need is first sought among the rules below, then among the establishment's features. A name
 * found in neither hides the row, since only true counts.
 */
const isOffered = (till: Till, { needs, address }: ModuleRow): boolean => {
  const { retail, boutique, features, boot } = till.settings
  const rules: Readonly<Record<string, boolean>> = {
    "": true,
    retail,
    boutique,
    manager: isManager(till),
    catalogueManage: retail && boot.catalogueManage === true,
  }
  const holds = Object.hasOwn(rules, needs) ? rules[needs] === true : features[needs] === true
  // Who may see what is the manager's own page, which no rule can take from them.
  return holds && (needs === "manager" || moduleAccess(till, address) !== "hidden")
}

/**
 * With the slug "le-comptoir", "/carte" leads to "/carte/le-comptoir"; without a slug it stays as
 * it is.
 */
const addressFor = ({ settings }: Till, address: string): string => {
  const slug = settings.boot.shop?.slug
  return address === "/carte" && slug ? `/carte/${slug}` : address
}

const moduleLink = (till: Till, { shape, label, address, line, apart }: ModuleRow): Markup => {
  const { window, location } = till.environment
  // `__posPath` goes before the browser's own path when the page provides it.
  const current = address === (window.__posPath?.() ?? location.pathname)
  const detail = moduleAccess(till, address) === "read" ? "Consultation seulement" : line
  return html`
    <a class="ink menu-row pos-app${current ? " current" : ""}" href="${addressFor(till, address)}"
      ${current ? html`aria-current="page"` : null} ${apart ? html`target="_blank" rel="noopener"` : null}>
      ${glyph(shape)}<span class="pos-who"><b>${label}</b><small>${detail}</small></span>
      ${apart ? html`<span role="img" aria-label="Ouvre dans un nouvel onglet">↗</span>` : html`<span aria-hidden="true">›</span>`}
    </a>
  `
}

const group = (till: Till, { name, line, rows }: ModuleGroup): Markup | null => {
  const offered = rows.filter((row) => isOffered(till, row))
  // Avoids a heading with nothing below it.
  if (offered.length === 0) return null
  return html`
    <section>
      <header><h3>${name}</h3><p>${line}</p></header>
      <div>${offered.map((row) => moduleLink(till, row))}</div>
    </section>
  `
}

const modulesDrawer = (till: Till): Markup => html`
  <div class="pos-menu-scrim dim" data-act="apps-close"></div>
  <aside class="pos-apps" role="dialog" aria-modal="true" aria-label="Applications POS" data-key="apps">
    <header class="sheet-h">
      <div><h2>Applications POS</h2><p>Accédez rapidement à vos outils</p></div>
      <button type="button" class="ink icon-button" data-act="apps-close" aria-label="Fermer">${glyph("close")}</button>
    </header>
    <div class="pos-apps-body">${moduleGroups(till.settings.boutique).map((one) => group(till, one))}</div>
  </aside>
`

/** The way from the till to the back office. */
export const backOffice: TillModule = {
  slots: { modulesDrawer },
  start: (till) => {
    // Reads the till's state at each call, so the answer follows a change of staff. A null address
    // is taken as an empty one, not as the text "null".
    till.environment.window.qevTillAccess = (address: unknown) => moduleAccess(till, String(address ?? ""))
  },
}
