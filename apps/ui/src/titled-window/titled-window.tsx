/*
 * Frames a window that has just a title bar, themed after the browser's state. State arrives
 * through a subscription and replaces the model, from which the view derives both the backdrop and
 * the title bar. Escape goes the same way as a message, but leads to a command instead of a new
 * model.
 */
import { component, onDocument } from "@ferrune/interface/runtime"
import { currentTheme, themeVariables } from "@ferrune/interface/theme"
import type { BrowserState } from "@ferrune/protocol"
import { browserStates, sendCommand } from "../bridge/index.ts"
import { TitleBar } from "./title-bar.tsx"

type Args = { readonly title: string }
type Model = { readonly browser: BrowserState | null }
type Message =
  { readonly _tag: "ChangedBrowserState"; readonly state: BrowserState } | { readonly _tag: "PressedEscape" }

/** What surrounds the pages of a window that has only a title. */
export const TitledWindow = component<Args, Model, Message>({
  name: "TitledWindow",
  // Until the first state arrives, the theme and the title bar have to cope with null.
  init: () => [{ browser: null }],
  update: (model, message) => {
    switch (message._tag) {
      case "ChangedBrowserState":
        return [{ browser: message.state }]
      case "PressedEscape":
        return [model, [sendCommand({ _tag: "PressWindowButton", button: "Close" })]]
      default:
        // Fails to compile once a message is added without a case of its own.
        return message satisfies never
    }
  },
  subscriptions: () => [
    browserStates((state) => ({ _tag: "ChangedBrowserState", state })),
    onDocument("keydown", ({ key }) => (key === "Escape" ? { _tag: "PressedEscape" } : undefined)),
  ],
  view: ({ browser }, _send, { title }) => (
    <div class="titled-window theme" style={themeVariables(currentTheme(browser).backdrop)}>
      <TitleBar browser={browser} title={title} />
    </div>
  ),
})
