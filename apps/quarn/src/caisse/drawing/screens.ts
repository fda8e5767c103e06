import { html, type Markup, NOTHING } from "../markup/html.ts"
import type { Till } from "../till.ts"

/** The places of the till's root, from top to bottom, and the view that each belongs to. */
const PLACES = {
  banner: null,
  header: null,
  band: null,
  floor: "floor",
  waiting: "waiting",
  ticket: "order",
  catalogue: "order",
  bill: "pay",
  paypad: "pay",
  menu: null,
  sheet: null,
} as const

export type Place = keyof typeof PLACES
export type Screens = { readonly [Shown in Place]?: (till: Till) => Markup }

const place = (name: Place): Markup => html`<div class="pos-place" id="pos-${name}"></div>`

/** Written once; the places are filled and emptied. */
export const frame = (): Markup => html`
  ${place("banner")}${place("header")}${place("band")}
  <main class="pos-body">
    <div class="pos-view v-floor">${place("floor")}${place("waiting")}</div>
    <div class="pos-view v-order">${place("ticket")}${place("catalogue")}</div>
    <div class="pos-view v-pay">${place("bill")}${place("paypad")}</div>
  </main>
  ${place("menu")}${place("sheet")}
`

const placeId = (name: Place): string => `pos-${name}`

/** What each place shows now. */
export const contents = (till: Till, screens: Screens): ReadonlyArray<readonly [id: string, content: Markup]> =>
  (Object.keys(PLACES) as Array<Place>).map((name) => {
    const view = PLACES[name]
    const shown = view === null || view === till.state.view
    return [placeId(name), (shown && screens[name]?.(till)) || NOTHING]
  })
