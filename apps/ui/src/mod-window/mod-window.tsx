import { CaptionButtons, systemWindowButtons } from "@ferrune/interface/kit"
import { component } from "@ferrune/interface/runtime"
import { currentTheme, themeVariables } from "@ferrune/interface/theme"
import { type BrowserState, modCommand, type WindowButton } from "@ferrune/protocol"
import { browserStates, sendCommand } from "../bridge/index.ts"
import { modWidget } from "../mods/index.ts"

type Args = { readonly id: string; readonly command: string }
type Model = { readonly browser: BrowserState | null }
type Message =
  | { readonly _tag: "ChangedBrowserState"; readonly state: BrowserState }
  | { readonly _tag: "ClickedWindowButton"; readonly button: WindowButton }

const HEIGHT = "calc(100vh - 44px)"

/** A window for one command of a mod. */
export const ModWindow = component<Args, Model, Message>({
  name: "ModWindow",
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
  subscriptions: () => [browserStates((state) => ({ _tag: "ChangedBrowserState", state }))],
  view: ({ browser }, send, { id, command }) => {
    const mod = browser?.mods.find(({ manifest }) => manifest.id === id)
    const shown = modCommand(mod, command)
    const mac = systemWindowButtons(browser)
    return (
      <div class="mod-window theme" style={themeVariables(currentTheme(browser).backdrop)}>
        <header class={mac ? "mod-titlebar" : "mod-titlebar windows-caption"}>
          <span class="label">
            {mod?.manifest.name} · {shown?.title}
          </span>
          {mac ? null : <CaptionButtons press={(button) => send({ _tag: "ClickedWindowButton", button })} />}
        </header>
        {browser && mod && shown
          ? modWidget(browser.activeProfileId, mod, "window", { height: HEIGHT }, shown.id)
          : null}
      </div>
    )
  },
})
