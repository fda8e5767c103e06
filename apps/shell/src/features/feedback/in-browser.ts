/*
 * Turns a submitted feedback sheet into a report and sends it in the background, while the overlay
 * shows how it goes. The command checks the form and picks the page at once; the forked `submit`
 * then takes the picture, sends the report and settles the sheet. The sheet itself is the state
 * between them: its `sending` flag turns away further submissions.
 */
import { arch, platform, release } from "node:os"
import type { Page } from "@ferrune/engine"
import {
  cutName,
  type FeedbackDiagnostics,
  type FeedbackReport,
  MAX_FEEDBACK_DETAILS,
  MAX_FEEDBACK_SCREENSHOT,
  MAX_FEEDBACK_TITLE,
  type Overlay,
} from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { Feature } from "../../core/feature.ts"
import { Feedback } from "./feedback.ts"

const FEEDBACK_SCREENSHOT_WIDTH = 1600

const diagnosticsOf = ({
  desktop,
  engine,
  profiles,
}: Pick<Cores, "desktop" | "engine" | "profiles">): FeedbackDiagnostics => ({
  version: desktop.version,
  platform: platform(),
  arch: arch(),
  osVersion: release(),
  shellRuntime: engine.runtimeVersions?.shellRuntime ?? "",
  chromium: engine.runtimeVersions?.chromium ?? "",
  extensions: profiles.shown.session.extensions.list().length,
  profiles: profiles.publicProfiles().length,
})

/** A report without a picture is better than none: one that is too large stays out of it. */
const screenshotOf = (page: Page) =>
  page.snapshot(FEEDBACK_SCREENSHOT_WIDTH).pipe(
    Effect.map((picture) => Buffer.from(picture ?? []).toString("base64")),
    Effect.map((text) => (text === "" || text.length > MAX_FEEDBACK_SCREENSHOT ? null : text)),
    Effect.catchTag("CaptureFailed", () => Effect.succeed(null)),
  )

export const feedbackOf = Effect.fnUntraced(function* (
  browser: Pick<Cores, "desktop" | "engine" | "overlays" | "profiles" | "runFork" | "tabs" | "window">,
) {
  const feedback = yield* Feedback

  const show = (sheet: Overlay) => {
    browser.overlays.replace(sheet)
    browser.window.publish()
  }

  /** A sheet that was closed or replaced meanwhile is left alone. */
  const submit = Effect.fn("Browser.submitFeedback")(function* (form: Omit<FeedbackReport, "screenshot">, page?: Page) {
    // Kept as an object because its identity tells later whether this very sheet is still shown.
    const sending: Overlay = { _tag: "Feedback", sending: true, failed: false }
    show(sending)
    // No page means that no picture was asked for, or that there is none to take.
    const screenshot = page ? yield* screenshotOf(page) : null
    const isSent = yield* Effect.isSuccess(feedback.send({ ...form, screenshot }))
    // Failure replaces the sheet, so the check on the next line no longer matches and the sheet
    // with the error stays open. After a success that check closes it.
    if (browser.overlays.shown === sending && !isSent) show({ _tag: "Feedback", sending: false, failed: true })
    if (browser.overlays.shown === sending) browser.overlays.close()
    // The toast comes even when the sheet was closed meanwhile, since the report did arrive.
    if (isSent) browser.overlays.showToast("SentFeedback")
  })

  return {
    commands: {
      SubmitFeedback: ({ kind, ...form }) => {
        // Cut before the check, so that a title with nothing left counts as empty.
        const title = cutName(form.title, MAX_FEEDBACK_TITLE)
        if (browser.overlays.shown?._tag !== "Feedback" || browser.overlays.shown.sending || title === "") return
        const details = cutName(form.details, MAX_FEEDBACK_DETAILS)
        const diagnostics = kind === "Bug" && form.diagnostics ? diagnosticsOf(browser) : null
        // Chosen now and not in the fiber, so that switching tabs afterwards doesn't change whose
        // picture is sent.
        const page = kind === "Bug" && form.screenshot ? browser.tabs.activePage() : undefined
        browser.runFork(submit({ kind, title, details, diagnostics }, page))
      },
    },
  } satisfies Feature
})
