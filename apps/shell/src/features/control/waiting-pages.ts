import { type ControlError, fail, hostOf } from "@ferrune/control"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { BrowserInterface } from "./browser-interface.ts"

const CHECK_MS = 100

type Asking = Pick<BrowserInterface, "signInOf" | "trustQuestionFor" | "wakePage">

/** The question to its user that a tab's page waits for, and what an agent is told of it. */
const questionIn = (browser: Asking, tab: TabId): readonly [question: object, told: string] | undefined => {
  const signIn = browser.signInOf(tab)
  const hint = "only the user can give them, once you show the tab with tab_select"
  if (signIn !== undefined) return [signIn, `${signIn.host} asks for a name and password: ${hint}`]
  const url = browser.wakePage(tab)?.url() ?? ""
  const trust = browser.trustQuestionFor(url)
  const told = `The certificate of ${hostOf(url)} isn't trusted: the user is asked whether to visit it, so try again later`
  return trust && [trust, told]
}

/** Fails when the tab's page begins to wait for its user. */
export const refuseWaiting = (browser: Asking, tab: TabId): Effect.Effect<never, ControlError> =>
  Effect.suspend(() => {
    const [known] = questionIn(browser, tab) ?? []
    const check: Effect.Effect<never, ControlError> = Effect.suspend(() => {
      const [question, told = ""] = questionIn(browser, tab) ?? []
      if (question === known || question === undefined) return Effect.delay(check, CHECK_MS)
      return Effect.fail(fail("NotAvailable", told))
    })
    return check
  })
