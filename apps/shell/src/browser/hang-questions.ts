/*
 * Asks whether to wait for or reload a page that stopped responding, with at most one question
 * open per tab. The questions map holds the fiber of each open dialog; it is taken out when the
 * dialog ends or when stopAskingAboutHang interrupts it.
 */
import type { Page } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect, type Fiber } from "effect"
import type { BrowserContext } from "./context.ts"
import type { ClosingOperations } from "./operations.ts"
import type { TabRecord } from "./records.ts"
import { isShown } from "./shown-tabs.ts"

type HangQuestions = Pick<ClosingOperations, "askAboutHang" | "stopAskingAboutHang">

export const makeHangQuestions = (browser: BrowserContext): HangQuestions => {
  const questions = new Map<TabId, Fiber.Fiber<unknown, unknown>>()

  const ask = (tab: TabRecord, page: Page) =>
    browser.desktop
      .ask(browser.window, {
        kind: "Warning",
        message: "This page isn't responding",
        detail: `${page.title() ? `“${page.title()}”` : "The page"} has stopped responding. You can wait for it, or reload it.`,
        buttons: ["Wait", "Reload"],
        defaultButton: 0,
        cancelButton: 0,
      })
      .pipe(
        Effect.map((button) => {
          // Button 1 is Reload. The tab may hold another page by the time the answer comes, and
          // that one must not be reloaded.
          if (button === 1 && tab.contents === page) page.forceReload()
        }),
      )

  return {
    askAboutHang: (tab, page) => {
      if (questions.has(tab.id) || !isShown(browser, tab.id) || browser.tearingDown()) return
      const question = browser.runFork(ask(tab, page))
      questions.set(tab.id, question)
      // Fibers are compared because an interrupted question may end after a newer one for the same
      // tab was stored, which must stay.
      question.addObserver(() => questions.get(tab.id) === question && questions.delete(tab.id))
    },

    stopAskingAboutHang: (id) => {
      questions.get(id)?.interruptUnsafe()
      questions.delete(id)
    },
  }
}
