/*
 * Decides whether the browser may end, and asks the user where something would be lost. The guards
 * answer at once with true or false; on false, a question may follow, and agreeing to it calls
 * quit again, which is then let through. The quit and download questions share one flag, so that
 * neither opens over the other. Once the windows are being torn down, nothing is asked any more.
 */
import type { MessageBox } from "@ferrune/engine"
import { Effect } from "effect"
import type { Cores } from "../cores.ts"
import { live } from "../tabs/browser-model.ts"
import { heldPage, makeLeavingGuard } from "../window/leaving-guard.ts"
import { presentWindow } from "../window/present-window.ts"

/**
 * The index of "Quit" in BUTTONS. Answers are compared with it, so the two must change together.
 */
const QUIT = 0
const BUTTONS = ["Quit", "Cancel"]

/**
 * Cancel is the default button here, unlike in the quit question, since quitting cancels the
 * downloads.
 */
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

const whatStays = ({ storage, profiles }: Cores): string => {
  // Unsaved changes come first, as the promise that the tabs will be back may not hold then.
  if (storage.isFailing()) return "Your latest changes could not be saved, and may be lost."
  return profiles.privateProfile()
    ? "Your tabs will be here when you open it again, but for the Private profile's, which close for good."
    : "Your tabs will be here when you open it again."
}

const quitQuestion = (detail: string): MessageBox => ({
  kind: "Question",
  message: "Quit Ferrune Browser?",
  detail,
  buttons: BUTTONS,
  defaultButton: QUIT,
  cancelButton: 1,
})

/** The questions before the browser ends. There is never more than one on screen. */
export const makeQuit = (browser: Cores) => {
  const { desktop } = browser
  const window = browser.window.host
  let asking = false
  // Set once the user agrees to lose the downloads, and not reset, so the quit that follows passes
  // the guard while they are still running.
  let quitsWithDownloads = false

  const mayQuit = () => quitsWithDownloads || browser.window.tearingDown() || browser.downloads.arriving() === 0

  /** Nothing when a question is on screen already. */
  const asked = <Answer>(question: Effect.Effect<Answer>): Effect.Effect<Answer | undefined> =>
    Effect.suspend(() => {
      // Checked when the effect runs, not when it is built, as requestQuit is a single effect that
      // is run many times.
      if (asking) return Effect.undefined
      asking = true
      presentWindow(window, browser.window.mode)
      // The flag is cleared however the question ends, by failure or interruption too; otherwise
      // no later question could be asked.
      return Effect.ensuring(
        question,
        Effect.sync(() => {
          asking = false
        }),
      )
    })

  const askAboutDownloads = Effect.gen(function* () {
    if (mayQuit()) return true
    const answer = yield* asked(browser.window.ask(downloadsQuestion(browser.downloads.arriving())))
    // Undefined, for a question already on screen, counts as a no as well.
    if (answer !== QUIT) return false
    quitsWithDownloads = true
    return true
  }).pipe(Effect.withSpan("Browser.askAboutDownloads"))

  const afterAskingAboutDownloads = (then: () => void) =>
    void browser.runFork(Effect.map(askAboutDownloads, (goes) => goes && then()))

  // Tabs come before the small windows, whose pages are each asked about in their own window.
  const openPages = () => [
    ...[...browser.tabs.all.values()].flatMap((tab) => heldPage(live(tab), () => browser.tabs.mayUnload(tab.id))),
    ...[...browser.window.littleWindows.values()].flatMap(({ view: { page }, window }) =>
      heldPage(page, () => browser.tabs.askToLeave(window)),
    ),
  ]
  const guardPages = makeLeavingGuard(openPages, desktop.quit)

  return {
    afterAskingAboutDownloads,
    /** The same for pages that object to being left. */
    guardPages: (): boolean => browser.window.tearingDown() || guardPages(),
    /** Whether the browser may end now. If not, the user is asked, and quits again by the answer. */
    guardDownloads: (): boolean => {
      if (mayQuit()) return true
      // The question outlasts this call, so the answer for now is false. If the user agrees, quit
      // is called anew and mayQuit holds.
      afterAskingAboutDownloads(desktop.quit)
      return false
    },
    requestQuit: Effect.gen(function* () {
      // Running downloads have a question of their own, which is enough.
      if (!browser.window.prefs.confirmQuit || browser.window.tearingDown() || browser.downloads.arriving() > 0)
        return desktop.quit()
      const question = quitQuestion(whatStays(browser))
      const answer = yield* asked(desktop.askWithCheckbox(window, question, "Don't ask again"))
      // Leaving here on Cancel means that a ticked box has no effect unless the user also quits.
      if (answer?.button !== QUIT) return
      if (answer.checked) browser.window.changeLayout({ confirmQuit: false })
      desktop.quit()
    }).pipe(Effect.withSpan("Browser.requestQuit")),
  }
}
