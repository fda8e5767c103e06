/*
 * Ties the onboarding together as a component: browser states and key presses arrive as messages,
 * `update` answers with a new model, and the view draws the current step with its dots. In a
 * rehearsal the same model feeds a hidden set of scenes instead.
 */
import { component, named, onDocument } from "@ferrune/interface/runtime"
import { browserStates } from "../../../bridge/index.ts"
import { rehearsal } from "./rehearsal.tsx"
import { stepContents, stepDots } from "./step.tsx"
import type { Model } from "./steps.ts"
import { type Args, initial, type Message, STEP, update } from "./update.ts"

const TITLE_ID = "ob-title"

const states = browserStates((state): Message => ({ _tag: "ChangedBrowserState", state }))

/**
 * Repeats are dropped so that holding Enter doesn't run through the steps, and so is an Enter that
 * confirms text being composed. One already prevented, as `ownEnter` does, belongs to a focused
 * button and must not run the primary action too.
 */
const enters = onDocument(
  "keydown",
  (event): Message | undefined =>
    event.key === "Enter" && !event.repeat && !event.defaultPrevented && !event.isComposing
      ? { _tag: "RequestedPrimaryAction" }
      : undefined,
  { preventDefault: true },
)

/** The first steps in a new browser. Each can be left out, and Enter always takes the next one. */
export const Onboarding = component<Args, Model, Message, "Finished">({
  name: "Onboarding",
  init: () => [initial],
  update,
  // A rehearsal must not react to the user's Enter, and a finished onboarding has nothing left to
  // do with it.
  subscriptions: ({ finished }, { rehearsing }) => (rehearsing || finished ? [states] : [states, enters]),
  view: (model, send, { rehearsing }) => {
    const { browser, step, leaving } = model
    // Nothing can be drawn before the first browser state, which is also when `follow` asks for
    // focus.
    if (browser === null) return null
    return (
      <div class="onboarding-layer theme">
        {rehearsing ? (
          rehearsal(model, browser)
        ) : (
          <>
            {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend of its own */}
            <div
              {...named(STEP)}
              class={`onboarding-step ${step.toLowerCase()}${leaving ? " leaving" : ""}`}
              role="group"
              aria-labelledby={TITLE_ID}
              tabIndex={-1}
              inert={leaving}
            >
              {stepContents({ model, shown: browser, send, titleId: TITLE_ID })}
            </div>
            {stepDots(model)}
          </>
        )}
      </div>
    )
  },
})
