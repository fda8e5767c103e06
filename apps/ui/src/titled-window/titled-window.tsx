import { CaptionButtons, systemWindowButtons } from "@ferrune/interface/kit"
import { component, onDocument } from "@ferrune/interface/runtime"
import { currentTheme, themeVariables } from "@ferrune/interface/theme"
import type { BrowserState, WindowButton } from "@ferrune/protocol"
import { browserStates, sendCommand } from "../bridge/index.ts"

type Args = { readonly title: string }
type Model = { readonly browser: BrowserState | null }
type Message =
  | { readonly _tag: "ChangedBrowserState"; readonly state: BrowserState }
  | { readonly _tag: "ClickedWindowButton"; readonly button: WindowButton }

/** What surrounds the pages of a window that has only a title. */
export const TitledWindow = component<Args, Model, Message>({
  name: "TitledWindow",
  init: () => [{ browser: null }],
  update: (model, message) => {
    switch (message._tag) {
      case "ChangedBrowserState":
        return [{ browser: message.state }]
      case "ClickedWindowButton":
        return [model, [sendCommand({ _tag: "PressWindowButton", button: message.button })]]
      default:
        return message satisfies never
    }
  },
  subscriptions: () => [
    browserStates((state) => ({ _tag: "ChangedBrowserState", state })),
    onDocument("keydown", ({ key }) =>
      key === "Escape" ? { _tag: "ClickedWindowButton", button: "Close" } : undefined,
    ),
  ],
  view: ({ browser }, send, { title }) => {
    const mac = systemWindowButtons(browser)
    return (
      <div class="titled-window theme" style={themeVariables(currentTheme(browser).backdrop)}>
        <header class={mac ? "mod-titlebar" : "mod-titlebar windows-caption"}>
          <span class="label">{title}</span>
          {mac ? null : <CaptionButtons press={(button) => send({ _tag: "ClickedWindowButton", button })} />}
        </header>
      </div>
    )
  },
})
