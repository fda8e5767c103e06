/*
 * Draws the catalogue side of the till: the header with its search field, the bars for categories,
 * subcategories and brands, and the grid of products. It all follows from `state.catalogue`;
 * nothing is changed here, since buttons merely carry an action in `data-act`. The grid is
 * exported by itself as well as being part of the whole view.
 */
import { html, type Markup, NOTHING } from "../markup/html.ts"
import { glyph } from "../markup/icons.ts"
import type { Category } from "../records/catalogue.ts"
import type { Till } from "../till.ts"
import { categoryIcon } from "./category-icons.ts"
import { brandsOf, childrenOf, isTopCategory, shownItems, topCategory } from "./shown-items.ts"
import { pictureOf, productTile } from "./tile.ts"

/**
 * States the choice twice: `data-on` as 1 or 0, and `aria-pressed` as the word true or false for
 * screen readers.
 */
const chip = (act: string, on: boolean, content: Markup | string): Markup =>
  html`<button type="button" class="cat" data-act="${act}" data-on="${on ? 1 : 0}" aria-pressed="${String(on)}">${content}</button>`

const categoryButton = (till: Till, { id, name, icon }: Category): Markup => {
  const { category, brand } = till.state.catalogue
  // Stays lit while one of its subcategories is chosen, because the comparison is with the top
  // category above it. A chosen brand switches it off.
  const on = brand === "" && topCategory(till, category)?.id === id
  // In retail a category without an icon gets none; elsewhere `categoryIcon` is asked even then.
  const drawn = till.settings.retail && !icon ? null : categoryIcon(icon)
  return chip(`cat:${id}`, on, html`${drawn}<span>${name}</span>`)
}

const subCategoryBar = (till: Till): Markup => {
  const { category, brand } = till.state.catalogue
  const top = topCategory(till, category)
  // A chosen brand hides the subcategories, as does a top category that has none.
  const children = top === undefined || brand !== "" ? [] : childrenOf(till, top.id)
  if (top === undefined || children.length === 0) return NOTHING
  return html`
    <div class="cats sub" role="group" aria-label="Sous-catégories de ${top.name}">
      ${chip(`cat:${top.id}`, category === top.id, `Tout ${top.name}`)}
      ${children.map(({ id, name }) => chip(`cat:${id}`, category === id, name))}
    </div>
  `
}

const brandBar = (till: Till): Markup => {
  const brands = brandsOf(till)
  if (brands.length === 0) return NOTHING
  const chosen = till.state.catalogue.brand
  return html`
    <div class="cats sub brands" role="group" aria-label="Marques">
      <span class="soft">Marques</span>
      ${chip("brand:", chosen === "", "Toutes")}
      ${brands.map((brand, at) => chip(`brand:${at}`, chosen === brand, brand))}
    </div>
  `
}

/**
 * A search explains an empty grid before a brand or category does. The invitation to fill the
 * catalogue comes only when the establishment has no items at all.
 */
const nothingFound = ({ state, settings }: Till): Markup | string => {
  const { search, brand } = state.catalogue
  if (search === "" && brand !== "") return "Aucun article de cette marque"
  if (search !== "") return `Aucun article ne correspond à « ${search} »`
  if (settings.items.length > 0) return "Aucun article dans cette catégorie"
  return html`Le catalogue est vide. Ajoutez vos articles dans <a href="/app/pos/setup">Identité et catalogue</a>, ou vendez avec « Article libre ».`
}

/** What scrolls starts at its top again when it shows something else. */
export const productGrid = (till: Till): Markup => {
  const { category, search, brand, shown } = till.state.catalogue
  const items = shownItems(till)
  // Looks at every item found, not just those drawn, so the tiles keep one form when `shown` grows
  // and a picture turns up further down.
  const pictures = items.some((item) => pictureOf(till, item) !== undefined)
  return html`
    <div class="menu-grid" id="menu-grid" data-key="grid:${category}:${search}:${brand}">
      ${items.length === 0 ? html`<p class="empty">${nothingFound(till)}</p>` : null}
      ${items.slice(0, shown).map((item) => productTile(till, item, pictures))}
    </div>
  `
}

const head = ({ settings, state }: Till): Markup => html`
  <header class="menu-head">
    <button type="button" class="button narrow-only" data-act="toticket-mobile" aria-label="Retour à la commande">
      ${glyph("back")}Commande
    </button>
    <div class="menu-title wide-only"><h2>${settings.words.catalogue}</h2><p>Choisissez un article</p></div>
    <label class="cut menu-search">
      ${glyph("search")}
      <input id="menu-search-input" type="search" autocomplete="off" value="${state.catalogue.search}"
        aria-label="Rechercher un article"
        placeholder="${settings.features.barcode ? "Article, référence ou code-barres…" : "Rechercher un article…"}">
      <kbd class="wide-only">/</kbd>
    </label>
    <button type="button" class="button" data-act="custom">${glyph("plus")}<span>Article libre</span></button>
  </header>
`

/**
 * Only top categories stand in the first bar; their children appear in the second once one is
 * chosen.
 */
export const catalogueView = (till: Till): Markup => html`
  <section class="menu" aria-label="${till.settings.words.catalogue}">
    ${head(till)}
    ${till.addOns.markup("menuBand")}
    <div class="cats" data-key="cats" role="group" aria-label="Catégories">
      ${till.settings.categories
        .filter((category) => isTopCategory(till, category))
        .map((category) => categoryButton(till, category))}
    </div>
    ${subCategoryBar(till)}${brandBar(till)}
    <div class="menu-results" id="menu-results">${productGrid(till)}</div>
  </section>
`
