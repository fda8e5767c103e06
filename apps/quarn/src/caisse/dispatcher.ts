import type { TillElement, TillEvent } from "./environment.ts"
import { RegisterFailure } from "./register/register-client.ts"
import type { Till, Verb } from "./till.ts"

type Verbs = Readonly<Record<string, Verb>>

/** A verb that no module has is an add-on's. */
const offerToAddOns = (
  { addOns }: Till,
  verb: string,
  argument: string,
  element: TillElement,
  event: TillEvent,
): void => {
  addOns.someone("handle", ({ prefix }) => typeof prefix !== "string" || verb.startsWith(prefix), [
    verb,
    argument,
    element,
    event,
  ])
}

const isLeaving = (error: unknown): boolean => error instanceof RegisterFailure && error.reason === "auth"

export const dispatchAction = (
  till: Till,
  verbs: Verbs,
  verb: string,
  argument: string,
  element: TillElement,
  event: TillEvent,
): void => {
  // What is being settled stays as it is until the register has answered.
  if (till.state.busy.settle && till.state.view === "pay" && verb !== "conn") return
  const known = Object.hasOwn(verbs, verb) ? verbs[verb] : undefined
  if (known === undefined) offerToAddOns(till, verb, argument, element, event)
  else {
    // Once the sign-in has ended, the page is on its way to the sign-in page.
    Promise.resolve(known(till, argument, element, event)).catch((error) => {
      if (!isLeaving(error)) reportError(error)
    })
  }
}

/** "disc:pct:10" is the verb "disc" with the argument "pct:10". */
export const splitAction = (action: string): readonly [verb: string, argument: string] => {
  const colon = action.indexOf(":")
  return colon < 0 ? [action, ""] : [action.slice(0, colon), action.slice(colon + 1)]
}

const isScrim = (element: TillElement): boolean => element.classList.contains("scrim")

/** One listener serves every control of the till. */
export const listenForActions = (till: Till, root: TillElement, verbs: Verbs): void => {
  const { press } = till.state
  root.addEventListener("pointerdown", ({ target }) => {
    press.onScrim = isScrim(target)
  })
  root.addEventListener("click", (event) => {
    const { target } = event
    const element = target.closest("[data-act]")
    const action = element?.getAttribute("data-act") ?? ""
    if (!element || action === "") return
    // A press that began on a sheet and ends beside it was meant for the sheet.
    if (action === "scrim" && !(press.onScrim && isScrim(target))) return
    dispatchAction(till, verbs, ...splitAction(action), element, event)
  })
}
