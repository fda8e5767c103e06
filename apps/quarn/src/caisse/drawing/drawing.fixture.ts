/*
 * Puts one DrawingRoot through a run of random lists in a real page and compares each result with
 * the same markup parsed into an empty element. Whole draws and redraws inside the place mix at
 * random, so each step starts from whatever nodes and remembered rows the steps before it left.
 */
import type { TillDocument } from "../environment.ts"
import { html, row } from "../markup/html.ts"
import { randomOf } from "../stand-in/random.fixture.ts"
import { DrawingRoot } from "./drawing-root.ts"

/** Draws lists that change in every way after each other, and answers those that look otherwise than drawn from nothing. */
export const wrongDrawings = (draws: number): ReadonlyArray<string> => {
  const random = randomOf(1)
  const place = document.createElement("div")
  place.id = "place"
  document.body.append(place)
  const drawing = new DrawingRoot(document as unknown as TillDocument)
  const wrong: Array<string> = []
  for (let draw = 0; draw < draws; draw += 1) {
    const items = Array.from({ length: random(6) }, () => random(8))
    // The shift keeps a row's text equal for sixteen draws (0 to 15 show 0, 16 shows 1), so rows
    // recur unchanged.
    const rows = items.map((item) => row(`"${item}"`, html`<b data-key="${`"${item}"`}">${item} ${draw >> 4}</b>`))
    const list = html`<ul id="list" data-key="list ${random(3)}">${random(2) === 0 ? html`<p>${draw}</p>` : null}${rows}</ul>`
    // Until a first draw has made "around", redraw answers false and the list goes through draw.
    if (random(3) > 0 || !drawing.redraw("around", list))
      drawing.draw("place", html`${random(2) === 0 ? html`<h1></h1>` : null}<div id="around">${list}</div>`)
    const afresh = document.createElement("div")
    afresh.innerHTML = list.text.replace(/\x01[^\x02]*\x02|\x01/g, "")
    const drawn = document.getElementById("around")?.innerHTML ?? ""
    if (drawn !== afresh.innerHTML) wrong.push(`${drawn} instead of ${afresh.innerHTML}`)
  }
  return wrong
}
