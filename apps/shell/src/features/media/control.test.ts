/*
 * Checks how a media command is split between a message to the page and a script run in its
 * frames. `control` sends one command and returns two flags: whether a message went out, and
 * whether a script ran.
 */
import type { MediaReport } from "@ferrune/protocol"
import { expect, it } from "vitest"
import { inBrowser, pageOf } from "../../core/browser-fixture.ts"

const REPORT: MediaReport = {
  ...{ title: "", artist: "", album: "", artwork: null, playing: true },
  ...{ canPlay: false, canPause: true, canPrevious: false, canNext: false },
}

it(
  "leaves media to a page that says it can, and helps the others",
  inBrowser(function* (browser) {
    const tab = browser.tabs.open(browser.profiles.shown, "https://a.test/", true, "Today")
    yield* browser.pass()
    const page = pageOf(tab)
    // The only frame shares the page's own `run`, so scripts run in it are counted in `page.ran`.
    Object.assign(page, { frames: () => [{ run: page.run }] })
    const control = function* (action: "Play" | "Pause" | "NextTrack") {
      const before = [page.sent.length, page.ran.length] as const
      browser.services.media.commands.ControlMedia({ _tag: "ControlMedia", id: tab.id, action })
      yield* browser.pass()
      return [page.sent.length > before[0], page.ran.length > before[1]]
    }
    expect([yield* control("Pause"), yield* control("NextTrack")]).toEqual([
      [false, true],
      [false, false],
    ])
    // This report allows pausing but not playing: Pause is only sent, Play is sent and also run as
    // a script, and NextTrack does neither.
    tab.media = REPORT
    expect([yield* control("Pause"), yield* control("Play"), yield* control("NextTrack")]).toEqual([
      [true, false],
      [true, true],
      [false, false],
    ])

    browser.services.media.commands.DismissMedia({ _tag: "DismissMedia", id: tab.id })
    yield* browser.pass()
    expect(page.ran.at(-1)).toContain("exitPictureInPicture")
  }),
)
