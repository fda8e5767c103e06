import { type ControlError, fail, hostOf } from "@ferrune/control"
import type { Page } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import { Effect } from "effect"
import type { BrowserInterface } from "./browser-interface.ts"

const CHECK_MS = 100

type Asking = Pick<BrowserInterface, "signInOf" | "trustQuestionFor" | "wakePage">

export const HELD = "has changes of its user that may not be saved"

export const heldFailure = (tab: TabId): ControlError => {
  const hint = "only they can leave it, once you show the tab with tab_select"
  return fail("NotAvailable", `The page of tab ${tab} ${HELD}: ${hint}`)
}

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

/**
 * What only agents did in a page is theirs to lose. Fails when one of the tabs has more, which nobody but its user may give
 * up.
 */
export const refuseHeld = (
  { heldByUser }: Pick<BrowserInterface, "heldByUser">,
  tabs: ReadonlyArray<TabId>,
): Effect.Effect<void, ControlError> =>
  Effect.flatMap(
    Effect.promise(() => heldByUser(tabs)),
    ([held]) => (held === undefined ? Effect.void : Effect.fail(heldFailure(held))),
  )

/** The same for a page that is to go elsewhere, unless it objects by itself: then the agent gets its question. */
export const refuseText = (tab: TabId, page: Page): Effect.Effect<void, ControlError> =>
  page.hasUsersText?.() !== true
    ? Effect.void
    : Effect.flatMap(
        Effect.promise(async () => page.objectsToClosing?.()),
        (objects) => (objects ? Effect.void : Effect.fail(heldFailure(tab))),
      )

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
