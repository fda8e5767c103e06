/*
 * Builds the notice that sales aren't counted and, in the shared demo, the choice of another kind
 * of shop. The choices are worked out once and then drawn as a select when embedded or as links
 * otherwise. The links navigate by themselves, while the select relies on the change listener that
 * the header module adds at the start.
 */
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { addressOf } from "../rules/address.ts"
import type { Till } from "../till.ts"

interface KindChoice {
  readonly label: string
  readonly shopId: string
  readonly current: boolean
}

const kindChoices = ({ settings }: Till): ReadonlyArray<KindChoice> =>
  Object.entries(settings.kinds).flatMap(([kind, label]) => {
    // Takes the first shop of each kind, and a kind without a shop is left out. With two
    // restaurants and one bar, the choices are the first restaurant and the bar.
    const shop = settings.boot.shops?.find((one) => one.kind === kind)
    return shop === undefined ? [] : [{ label, shopId: shop.id, current: kind === settings.kind }]
  })

const asSelect = (choices: ReadonlyArray<KindChoice>): Markup => html`
  <select class="vq-demo-kind" data-demo-shop="" aria-label="Choisir le métier de la démo">
    ${choices.map(
      ({ label, shopId, current }) =>
        html`<option value="${shopId}"${current ? html` selected` : null}>${label}</option>`,
    )}
  </select>
`

const asLinks = (choices: ReadonlyArray<KindChoice>): Markup => html`
  <span class="vq-kinds" role="group" aria-label="Essayer la caisse en mode">
    <span class="vq-kinds-l">Essayer en mode</span>
    ${choices.map(
      ({ label, shopId, current }) => html`
        <a class="vq-kind${current ? " on" : ""}" href="${addressOf("/app/pos", { shop: shopId })}"
          ${current ? html`aria-current="true"` : null}>${label}</a>
      `,
    )}
  </span>
`

/** The shared demo can be another kind of shop. */
const kindSwitch = (till: Till): Markup => {
  const choices = kindChoices(till)
  // A single choice would offer nothing to switch to, so at least two are needed.
  if (till.state.register.demo !== "shared" || choices.length < 2) return NOTHING
  return till.settings.embeddedDemo ? asSelect(choices) : asLinks(choices)
}

/** Says that sales don't count, whenever they don't. */
export const trainingBanner = (till: Till): Markup => {
  const { demo, training } = till.state.register
  // The order matters: the embedded notice wins over the others, and a demo that is also in
  // training shows only the demo's text.
  if (till.settings.embeddedDemo) {
    return html`<div class="vq-train vq-train-embedded" role="status">Démo · ventes fictives ${kindSwitch(till)}</div>`
  }
  if (demo) {
    return html`
      <div class="vq-train" role="status">
        ${demo === "shared" ? "DÉMO PARTAGÉE" : "DÉMO"}<span class="vq-train-x"> · ventes non comptabilisées</span>
        ${kindSwitch(till)}
      </div>
    `
  }
  return training
    ? html`<div class="vq-train" role="status">MODE FORMATION : les ventes ne sont pas comptabilisées</div>`
    : NOTHING
}
