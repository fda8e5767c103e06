/*
 * Fills in the `declarativeContent` namespace where the document has one: constructors for
 * conditions and actions, and an `onPageChanged` whose rule methods go out through `call`. No rule
 * is kept here; `pictureOf` goes over the actions before they are sent.
 */
import { makeEvent } from "../shared/event.ts"
import { answering, type Call } from "./calls.ts"
import { pictureOf } from "./icon-picture.ts"
import type { Space } from "./namespaces.ts"

interface Rule {
  readonly actions: ReadonlyArray<object>
}

/** Extensions make them with `new`. */
const kindOf = (name: string) =>
  function (this: object, given: object = {}) {
    // `instanceType` is assigned last, so a property of that name in `given` can't replace it:
    // `new ShowAction()` gets "declarativeContent.ShowAction".
    Object.assign(this, given, { instanceType: `declarativeContent.${name}` })
  }

/** `declarativeContent`: on which pages the toolbar button can be pressed. */
export const addPageRules = (chrome: Space, call: Call): void => {
  const space = chrome.declarativeContent as Space | undefined
  if (space === undefined) return
  for (const name of ["PageStateMatcher", "ShowAction", "ShowPageAction", "SetIcon", "RequestContentScript"])
    space[name] = kindOf(name)
  const ask = (name: string, args: ReadonlyArray<unknown>) => call(`declarativeContent.${name}`, args)
  // Every action is awaited before `addRules` is sent, so one that fails rejects the whole request
  // and no rule goes out.
  const withPictures = async ({ actions, ...rule }: Rule) => ({
    ...rule,
    actions: await Promise.all(actions.map(pictureOf)),
  })
  const onPageChanged = {
    ...makeEvent().event,
    addRules: answering(async (rules: ReadonlyArray<Rule>) =>
      ask("addRules", [await Promise.all(rules.map(withPictures))]),
    ),
    removeRules: answering((ids?: ReadonlyArray<string>) => ask("removeRules", [ids])),
    getRules: answering((ids?: ReadonlyArray<string>) => ask("getRules", [ids])),
  }
  Object.assign(space, { onPageChanged })
}
