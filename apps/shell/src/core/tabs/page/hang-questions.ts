/*
 * Asks the user whether to wait for a page that stopped responding or to reload it, and shows that
 * question only while the tab is in view. `hanging` remembers the page for each tab, `questions`
 * the fiber of the open dialog. Hiding ends the dialog alone, so showing the tab again asks anew
 * until `stopAskingAboutHang` forgets the page.
 */
import type { Page } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect, type Fiber } from "effect"
import type { Cores } from "../../cores.ts"

const MAX_TITLE = 80

const named = (title: string): string => {
  // Spreading splits by code point, so the cut after 80 can't halve a surrogate pair.
  const [...letters] = title
  if (letters.length === 0) return "The page"
  return `“${letters.length > MAX_TITLE ? `${letters.slice(0, MAX_TITLE).join("").trim()}…` : title}”`
}

/** The question about a page that hangs, which is there whenever its tab is. */
export const makeHangQuestions = (browser: Cores) => {
  const hanging = new Map<TabId, Page>()
  const questions = new Map<TabId, Fiber.Fiber<unknown, unknown>>()

  const ask = (page: Page) =>
    browser.window
      .ask({
        kind: "Warning",
        message: "This page isn't responding",
        detail: `${named(page.title())} has stopped responding. You can wait for it, or reload it.`,
        buttons: ["Wait", "Reload"],
        defaultButton: 0,
        cancelButton: 0,
      })
      .pipe(
        Effect.map((button) => {
          // The page may have gone while the dialog was open.
          if (button === 1 && !page.isDestroyed()) page.forceReload()
        }),
      )

  const showHangQuestion = (id: TabId) => {
    const page = hanging.get(id)
    if (page === undefined || questions.has(id) || !browser.tabs.isShown(id) || browser.window.tearingDown()) return
    const question = browser.runFork(ask(page))
    questions.set(id, question)
    // Compares first: a question that ends late must not remove a newer one of the same tab.
    question.addObserver(() => questions.get(id) === question && questions.delete(id))
  }

  const hideHangQuestion = (id: TabId) => {
    questions.get(id)?.interruptUnsafe()
    questions.delete(id)
  }

  return {
    askAboutHang: (id: TabId, page: Page) => {
      hanging.set(id, page)
      showHangQuestion(id)
    },
    stopAskingAboutHang: (id: TabId) => {
      hanging.delete(id)
      hideHangQuestion(id)
    },
    showHangQuestion,
    hideHangQuestion,
  }
}
