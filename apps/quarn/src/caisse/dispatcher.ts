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
/** A second press meets what lay behind, or the next payment, which then has the first one's number. */
const ONCE: ReadonlySet<string> = new Set(["scrim", "sheet", "payrm"])

/** Whether what was pressed `before` is gone, and the next of its kind stands in its place. */
const hasMovedUp = (root: TillElement, before: string, action: string): boolean =>
  action !== before &&
  splitAction(action)[0] === splitAction(before)[0] &&
  ![...root.querySelectorAll("[data-act]")].some((control) => control.getAttribute("data-act") === before)

/** The second press of a double click was meant for what the first one met, not for what has come or gone since. */
const isAstray = (till: Till, root: TillElement, action: string, { detail = 0 }: TillEvent): boolean => {
  const { press, sheet } = till.state
  if (detail > 1) {
    return ONCE.has(splitAction(action)[0]) || press.sheet !== sheet?.kind || hasMovedUp(root, press.action, action)
  }
  Object.assign(press, { action, sheet: sheet?.kind })
  return false
}

/** One listener serves every control of the till. */
export const listenForActions = (till: Till, root: TillElement, verbs: Verbs): void => {
  const { press } = till.state
  root.addEventListener("pointerdown", ({ target }) => {
    press.onScrim = isScrim(target)
  })
  root.addEventListener("click", (event) => {
    if (press.swallowClick) {
      press.swallowClick = false
      event.preventDefault()
      return
    }
    const element = event.target.closest("[data-act]")
    const action = element?.getAttribute("data-act") ?? ""
    if (isAstray(till, root, action, event) || !element || action === "") return
    // A press that began on a sheet and ends beside it was meant for the sheet.
    if (action === "scrim" && !(press.onScrim && isScrim(event.target))) return
    dispatchAction(till, verbs, ...splitAction(action), element, event)
  })
}
