/*
 * Draws a small window as a themed backdrop with a toolbar on it. Browser states and the Escape
 * key come in as messages, and the view looks up the window's own record by id in the latest
 * state. Until a state with that record is there, only the backdrop is drawn.
 */
import { systemWindowButtons } from "@ferrune/interface/kit"
import { component, onDocument } from "@ferrune/interface/runtime"
import { currentTheme, themeVariables } from "@ferrune/interface/theme"
import type { BrowserState, ProfileId } from "@ferrune/protocol"
import { browserStates } from "../bridge/index.ts"
import { Toolbar } from "./toolbar.tsx"
import { type Args, type Message, type Model, recordOf, update } from "./update.ts"

/**
 * Puts the owner's themeId into a copy of the state, so that currentTheme answers for this
 * window's profile. Without a state or a known owner, the state goes through unchanged.
 */
const backdropFor = (state: BrowserState | null, owner: ProfileId | undefined) => {
  const themeId = state?.profiles.find(({ id }) => id === owner)?.themeId
  return currentTheme(state === null || themeId === undefined ? state : { ...state, themeId }).backdrop
}

const states = browserStates((state): Message => ({ _tag: "ChangedBrowserState", state }))
/**
 * An Escape that was already handled, or that belongs to an input method's composition, gives
 * undefined and so does not close the window.
 */
const escapes = onDocument("keydown", (event): Message | undefined =>
  event.key === "Escape" && !event.defaultPrevented && !event.isComposing ? { _tag: "ClickedClose" } : undefined,
)

/** All of a small window but its page: the colours of its profile, and the toolbar. */
export const LittleWindow = component<Args, Model, Message>({
  name: "LittleWindow",
  init: () => [{ browser: null, said: null, query: "" }],
  update,
  subscriptions: () => [states, escapes],
  view: ({ browser, said, query }, send, { id }) => {
    const record = recordOf(browser, id)
    return (
      <div class="little-arc theme" style={themeVariables(backdropFor(browser, record?.profile))}>
        <div class="backdrop" />
        {browser === null || record === undefined ? null : (
          <Toolbar
            browser={browser}
            record={record}
            said={said}
            query={query}
            mac={systemWindowButtons(browser)}
            send={send}
          />
        )}
      </div>
    )
  },
})
