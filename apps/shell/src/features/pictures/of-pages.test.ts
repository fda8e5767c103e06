/*
 * Counts the looks at a page's edge while the number of drawn frames, the shade and the clock
 * change. Each round starts sampleEdges and lets a second pass.
 */
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser } from "../../core/browser-fixture.ts"

it(
  "looks at a page's edge while anything is drawn, until its colour stays, and once more after ten seconds, but in no minimised window",
  inBrowser(function* (browser) {
    const { view } = browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Today")
    browser.window.changeLayout({ addressBar: "TopBar" })
    yield* browser.pass(5_000)
    const screen = { drawn: 1, shade: 0, looks: 0 }
    Object.assign(browser.desktop, { drawn: Effect.sync(() => screen.drawn) })
    const captureTop = Effect.sync(() => {
      screen.looks++
      // One pixel in blue, green, red, alpha order, so a shade of 255 is red.
      return Uint8Array.of(0, 0, screen.shade, 255)
    })
    Object.assign(view!, { captureTop: () => captureTop })
    const looksIn = function* (rounds: number, change: Partial<typeof screen>) {
      Object.assign(screen, change, { looks: 0 })
      for (let round = 0; round < rounds; round++) {
        browser.runFork(browser.pictures.sampleEdges)
        yield* browser.pass(1_000)
      }
      return [screen.looks, browser.tabs.active()?.color]
    }
    // The first look changes the colour, the second finds it unchanged and notes the drawn count,
    // and the other three rounds skip.
    expect(yield* looksIn(5, {})).toEqual([2, "#000000"])
    expect(yield* looksIn(5, { drawn: 2 })).toEqual([1, "#000000"])
    expect(yield* looksIn(5, { drawn: 3, shade: 255 })).toEqual([2, "#ff0000"])
    // The shade changed but nothing was drawn, and ten seconds are not over.
    expect(yield* looksIn(5, { shade: 0 })).toEqual([0, "#ff0000"])
    expect(yield* looksIn(5, {})).toEqual([2, "#000000"])
    // NaN never equals itself, so every round looks.
    expect(yield* looksIn(5, { drawn: Number.NaN })).toEqual([5, "#000000"])
    Object.assign(browser.window.host, { isMinimized: () => true })
    expect(yield* looksIn(5, {})).toEqual([0, "#000000"])
  }),
)
