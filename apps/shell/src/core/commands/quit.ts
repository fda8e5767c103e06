import type { MessageBox } from "@ferrune/engine"
import { Effect } from "effect"
import type { BrowserContext } from "../context.ts"
import type { CommandOperations } from "../operations.ts"
import { presentWindow } from "../window/present-window.ts"

const QUIT = 0
const BUTTONS = ["Quit", "Cancel"]

const downloadsQuestion = (count: number): MessageBox => ({
  kind: "Warning",
  message: `${count === 1 ? "1 download is" : `${count} downloads are`} in progress. Quit anyway?`,
  detail:
    count === 1
      ? "Quitting cancels it. You can retry it from Downloads."
      : "Quitting cancels them. You can retry them from Downloads.",
  buttons: BUTTONS,
  defaultButton: 1,
  cancelButton: 1,
})

const quitQuestion = (closesPrivate: boolean): MessageBox => ({
  kind: "Question",
  message: "Quit Ferrune Browser?",
  detail: closesPrivate
    ? "Your tabs will be here when you open it again, but for the Private profile's, which close for good."
    : "Your tabs will be here when you open it again.",
  buttons: BUTTONS,
  defaultButton: QUIT,
  cancelButton: 1,
})

type Quit = Pick<CommandOperations, "requestQuit" | "afterAskingAboutDownloads" | "guardDownloads">

/** The questions before the browser ends. There is never more than one on screen. */
export const makeQuit = (browser: BrowserContext): Quit => {
  const { desktop, window } = browser
  let asking = false
  let quitsWithDownloads = false

  const mayQuit = () => quitsWithDownloads || browser.tearingDown() || browser.downloads.arriving() === 0

  /** Nothing when a question is on screen already. */
  const asked = <Answer>(question: Effect.Effect<Answer>): Effect.Effect<Answer | undefined> =>
    Effect.suspend(() => {
      if (asking) return Effect.undefined
      asking = true
      presentWindow(window, browser.windowMode)
      return Effect.ensuring(
        question,
        Effect.sync(() => {
          asking = false
        }),
      )
    })

  const askAboutDownloads = Effect.gen(function* () {
    if (mayQuit()) return true
    const answer = yield* asked(desktop.ask(window, downloadsQuestion(browser.downloads.arriving())))
    if (answer !== QUIT) return false
    quitsWithDownloads = true
    return true
  }).pipe(Effect.withSpan("Browser.askAboutDownloads"))

  const afterAskingAboutDownloads: Quit["afterAskingAboutDownloads"] = (then) =>
    void browser.runFork(Effect.map(askAboutDownloads, (goes) => goes && then()))

  return {
    afterAskingAboutDownloads,
    guardDownloads: () => {
      if (mayQuit()) return true
      afterAskingAboutDownloads(desktop.quit)
      return false
    },
    requestQuit: Effect.gen(function* () {
      // Running downloads have a question of their own, which is enough.
      if (!browser.prefs.confirmQuit || browser.tearingDown() || browser.downloads.arriving() > 0) return desktop.quit()
      const closesPrivate = browser.privateProfile() !== undefined
      const answer = yield* asked(desktop.askWithCheckbox(window, quitQuestion(closesPrivate), "Don't ask again"))
      if (answer?.button !== QUIT) return
      if (answer.checked) browser.changeLayout({ confirmQuit: false })
      desktop.quit()
    }).pipe(Effect.withSpan("Browser.requestQuit")),
  }
}
