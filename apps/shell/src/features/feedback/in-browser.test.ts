/*
 * Drives the feedback feature through the browser's commands with a replaced Feedback service. One
 * test lets each sending fail and looks at the sheet and the toast, the other records the pictures
 * that reports carry.
 */
import { type FeedbackReport, MAX_FEEDBACK_SCREENSHOT } from "@ferrune/protocol"
import { Effect } from "effect"
import { expect, it } from "vitest"
import { inBrowser, pageOf } from "../../core/browser-fixture.ts"
import { joinFeatures } from "../../core/feature.ts"
import { commanding } from "../../core/state/state-fixture.ts"
import { Feedback } from "./feedback.ts"
import { feedbackOf } from "./in-browser.ts"

const A = "https://a.test/"

it(
  "never thanks for feedback that was not sent",
  inBrowser(function* (browser) {
    commanding(browser)
    // With the disabled layer, sending fails without any network.
    browser.asked.features = joinFeatures([yield* Effect.provide(feedbackOf(browser), Feedback.disabled)])
    const submit = (title: string) =>
      browser.commands.run({
        _tag: "SubmitFeedback",
        kind: "Idea",
        title,
        details: "",
        screenshot: false,
        diagnostics: false,
      })
    browser.overlays.open({ _tag: "Feedback", sending: false, failed: false })
    // A title of nothing but a space is turned away before anything is forked, so the sheet stays
    // as it was.
    submit(" ")
    expect(browser.overlays.shown).toMatchObject({ sending: false, failed: false })
    submit("Tabs on the right")
    // Submitting runs in a fiber of its own, which has to get its turn before the result can be
    // seen.
    yield* browser.pass()
    expect([browser.overlays.shown, browser.overlays.toast]).toEqual([
      { _tag: "Feedback", sending: false, failed: true },
      null,
    ])
  }),
)

it(
  "sends a bug with the picture of its page, unless that is too large, and an idea without one",
  inBrowser(function* (browser) {
    commanding(browser)
    const pictures: Array<string | null> = []
    const send = ({ screenshot }: FeedbackReport) =>
      Effect.sync(() => {
        pictures.push(screenshot)
        return { url: A }
      })
    // Only `send` is replaced, so the picture is taken and measured by the feature's own code.
    browser.asked.features = joinFeatures([yield* Effect.provideService(feedbackOf(browser), Feedback, { send })])
    const page = pageOf(browser.tabs.open(browser.profiles.shown, A, true, "Today"))
    const submit = function* (kind: FeedbackReport["kind"], size: number) {
      // Zeroed bytes are enough, as only their number matters: 3 of them are "AAAA" in base64.
      page.picture = new Uint8Array(size)
      browser.overlays.open({ _tag: "Feedback", sending: false, failed: false })
      browser.commands.run({
        _tag: "SubmitFeedback",
        kind,
        title: "Tabs",
        details: "",
        screenshot: true,
        diagnostics: false,
      })
      yield* browser.pass()
    }
    yield* submit("Bug", 3)
    // Base64 makes 4 characters of 3 bytes, so a picture with as many bytes as characters are
    // allowed comes out too large.
    yield* submit("Bug", MAX_FEEDBACK_SCREENSHOT)
    yield* submit("Idea", 3)
    expect([pictures, browser.overlays.shown]).toEqual([["AAAA", null, null], null])
  }),
)
