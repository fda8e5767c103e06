/*
 * Connects what a cashier does in the catalogue with the till's state. The verbs, the search field
 * and two listeners on the root change `state.catalogue`, the open sheet or the broken pictures,
 * and then have all or part of the page drawn again. Whatever changes the selection also sets
 * `shown` back to one windowful, and scrolling raises it from there.
 */
import type { TillElement } from "../environment.ts"
import { addItemLine } from "../ticket/lines.ts"
import type { Till, TillModule } from "../till.ts"
import { catalogueView, productGrid } from "./catalogue-view.ts"
import { brandsOf } from "./shown-items.ts"
import { tilesAtOnce } from "./tiles-at-once.ts"

const chooseCategory = (till: Till, category: string): void => {
  // Search and brand go before the category in `shownItems`, so either of them left standing would
  // hide the category just chosen.
  Object.assign(till.state.catalogue, { category, search: "", brand: "", shown: tilesAtOnce(till.environment.window) })
  till.render()
}

const chooseBrand = (till: Till, position: string): void => {
  // The position counts in `brandsOf`; an empty or unknown one means no brand, and the grid
  // returns to the category.
  const brand = position === "" ? "" : (brandsOf(till)[Number(position)] ?? "")
  Object.assign(till.state.catalogue, { brand, search: "", shown: tilesAtOnce(till.environment.window) })
  till.render()
}

/** Adds an item, or first asks which one. */
const chooseItem = (till: Till, itemId: string): void => {
  const item = till.settings.itemOf.get(itemId)
  // Add-ons are asked first, and one that takes the item ends the matter here.
  if (item === undefined || till.addOns.takes("takeItem", item, null)) return
  if (item.variants?.length) till.open({ kind: "variant", itemId })
  else if (item.mods?.length) till.open({ kind: "modifier", itemId, sel: {}, note: "" })
  else addItemLine(till, item)
}

const search = (till: Till, { value = "" }: TillElement): void => {
  Object.assign(till.state.catalogue, { search: value, shown: tilesAtOnce(till.environment.window) })
  till.redraw("menu-results", productGrid(till))
}

/** How far from the end of the grid the next tiles are drawn, in pixels. */
const AHEAD = 1200

const growGrid = (till: Till, grid: TillElement): void => {
  const { scrollTop = 0, clientHeight = 0, scrollHeight = 0 } = grid
  // With 1200 scrolled, 800 visible and a height of 3200, the sum of 3200 reaches the end and the
  // grid grows; with 1000 scrolled it doesn't yet.
  if (grid.id !== "menu-grid" || scrollTop + clientHeight + AHEAD < scrollHeight) return
  if (till.state.catalogue.shown >= till.settings.items.length) return
  till.state.catalogue.shown += tilesAtOnce(till.environment.window)
  till.redraw("menu-results", productGrid(till))
}

/** A picture that can't be loaded leaves its place to the category's icon. */
const dropPicture = (till: Till, picture: TillElement): void => {
  const address = picture.getAttribute("src")
  if (!picture.classList.contains("bq-img") || address === null) return
  till.state.brokenPictures.add(address)
  till.render()
}

export const catalogue: TillModule = {
  screens: { catalogue: catalogueView },
  verbs: {
    cat: chooseCategory,
    brand: chooseBrand,
    prod: chooseItem,
    "preview-add": (till, itemId) => {
      // The preview closes first, because `chooseItem` may open a sheet of its own that closing
      // afterwards would take away.
      till.state.sheet = null
      till.render()
      chooseItem(till, itemId)
    },
  },
  inputs: { "menu-search-input": search },
  start: (till) => {
    const root = till.environment.document.getElementById("pos-root")
    // Neither event rises from the element that it happened on.
    root?.addEventListener("scroll", ({ target }) => growGrid(till, target), true)
    root?.addEventListener("error", ({ target }) => dropPicture(till, target), true)
  },
}
