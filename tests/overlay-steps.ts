import { beforeAll, expect, test } from "vitest"
import { overlays } from "../apps/ui/preview/overlays.ts"
import { PATIENCE } from "./patience.ts"
import { address, expectSent, page } from "./previewed-window.ts"

// Their tests are the first of their file, and leave the page to the others.
// Commands are only heard here, so an overlay stays as it was opened until the next one is.
beforeAll(async () => {
  await page.open(`${address}?state=additions`, { width: 1440, height: 900 })
  await page.evaluate(`{
    globalThis.first = preview.state
    globalThis.publish = preview.change.bind(preview)
    preview.change = () => {}
    frames.overlay.vesk.sync = (request) => preview.sent.push(request)
  }`)
})

type Act = () => Promise<unknown>
type Point = { readonly x: number; readonly y: number }

/** What the user does, in words what is clicked, and all that the main process hears of it. */
export type Step = readonly [does: string | Act, ...sends: ReadonlyArray<object>]

/** Where the expression finds something in the overlay's document, as soon as it does. */
const placeOf = (expression: string, what: string) =>
  page.until<Point>(
    `(() => {
      const { document, frameElement, innerWidth, innerHeight } = frames.overlay
      for (const animation of document.getAnimations())
        if (animation.effect.getComputedTiming().endTime !== Infinity) animation.finish()
      // Letters and pictures that come late move what lies below.
      const isWhole = document.fonts.status === "loaded" && [...document.images].every(({ complete }) => complete)
      const place = isWhole && ${expression}
      const { x, y } = frameElement.getBoundingClientRect()
      return place && { x: x + place.x, y: y + place.y }
    })()`,
    what,
  )

const CONTROLS = "button, input, textarea, select, option, [role=option], [role=slider]"
const SEEN = { opacityProperty: true, visibilityProperty: true }

/** Clicks what is named or reads like this, once it can be used and nothing covers it. */
export const click = async (name: string, button?: "right") => {
  const place = await placeOf(
    `(() => {
      const usable = [...document.querySelectorAll("${CONTROLS}")].filter(
        (one) => !one.closest(":disabled, [inert], [aria-hidden=true]") && one.checkVisibility(${JSON.stringify(SEEN)}),
      )
      const names = usable.map((one) => one.ariaLabel ?? one.textContent)
      const wanted = ${JSON.stringify(name)}
      const control = usable[names.includes(wanted) ? names.indexOf(wanted) : names.findIndex((one) => one.includes(wanted))]
      if (control === undefined) return
      control.scrollIntoView({ block: "nearest" })
      const { x, y, width, height } = control.getBoundingClientRect()
      const middle = { x: x + width / 2, y: y + height / 2 }
      return control.contains(document.elementFromPoint(middle.x, middle.y)) && middle
    })()`,
    name,
  )
  await page.clickAt(place, button)
}

/** Presses the window where nothing of the overlay lies. */
export const besideIt: Act = async () => {
  const corners = "[{ x: 4, y: 4 }, { x: innerWidth - 4, y: 4 }, { x: innerWidth - 4, y: innerHeight - 4 }]"
  const free = `${corners}.find(({ x, y }) => document.elementFromPoint(x, y)?.matches(".outside"))`
  await page.clickAt(await placeOf(free, "beside the overlay"))
}

export const key =
  (chord: string): Act =>
  () =>
    page.key(chord)

export const types =
  (text: string): Act =>
  () =>
    page.type(text)

/** Types over all that stands in the field. */
export const retypes =
  (text: string): Act =>
  async () => {
    await page.key("Control+a")
    await page.type(text)
  }

/** Changes the state as the main process would. */
export const tells =
  (over: object): Act =>
  () =>
    page.evaluate(`publish(${JSON.stringify(over)})`)

export const opens = (name: string, over: object = {}): Act => tells({ ...overlays[name], ...over })

/** Waits until the elements are named so, or read so. */
export const reads =
  (selector: string, ...texts: ReadonlyArray<string>): Act =>
  () => {
    const found = `frames.overlay.document.querySelectorAll(${JSON.stringify(selector)})`
    const read = () => page.evaluate(`Array.from(${found}, (one) => one.ariaLabel ?? one.textContent)`)
    return expect.poll(read, PATIENCE).toEqual(texts)
  }

/** What is on or chosen. */
export const marks = (...names: ReadonlyArray<string>): Act =>
  reads(":is([aria-checked=true], [aria-pressed=true])", ...names)

/** Only the browser itself serves pictures of files. */
const isProblem = (text: string) => !text.includes("://vesk-file.invalid/")

export const walk = (name: string, steps: ReadonlyArray<Step>) =>
  test(name, async () => {
    await page.preferReducedMotion(true)
    await page.evaluate("publish(first)")
    await page.until(`!frames.overlay.document.querySelector(".layer, .intro")`)
    await page.sent()
    for (const [does, ...sends] of steps) {
      await (typeof does === "string" ? click(does) : does())
      if (sends.length > 0) await expectSent(...sends)
    }
    expect(await page.sent()).toEqual([])
    expect(page.problems.splice(0).filter(isProblem)).toEqual([])
    await page.preferReducedMotion(false)
  })
