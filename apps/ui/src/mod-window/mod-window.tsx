/*
 * Fills a window with one command of one mod, both chosen by the ids in the arguments. The model
 * is just the latest browser state, and each draw looks up the mod and its command in it again. If
 * either is missing, the widget is left out and the title bar stays, with a blank in place of the
 * missing name.
 */
import { component } from "@ferrune/interface/runtime"
import { currentTheme, themeVariables } from "@ferrune/interface/theme"
import { type BrowserState, modCommand } from "@ferrune/protocol"
import { browserStates } from "../bridge/index.ts"
import { modWidget } from "../mods/index.ts"
import { TitleBar } from "../titled-window/index.ts"

type Args = { readonly id: string; readonly command: string }
type Model = { readonly browser: BrowserState | null }
type Message = { readonly _tag: "ChangedBrowserState"; readonly state: BrowserState }

/**
 * Leaves 44 pixels of the viewport's height free: in a window 800 pixels high the widget gets 756.
 */
const HEIGHT = "calc(100vh - 44px)"

/** A window for one command of a mod. */
export const ModWindow = component<Args, Model, Message>({
  name: "ModWindow",
  init: () => [{ browser: null }],
  update: (_model, { state }) => [{ browser: state }],
  subscriptions: () => [browserStates((state) => ({ _tag: "ChangedBrowserState", state }))],
  view: ({ browser }, _send, { id, command }) => {
    const mod = browser?.mods.find(({ manifest }) => manifest.id === id)
    const shown = modCommand(mod, command)
    return (
      <div class="mod-window theme" style={themeVariables(currentTheme(browser).backdrop)}>
        <TitleBar browser={browser} title={`${mod?.manifest.name ?? ""} · ${shown?.title ?? ""}`} />
        {browser && mod && shown
          ? modWidget(browser.activeProfileId, mod, "window", { height: HEIGHT }, shown.id)
          : null}
      </div>
    )
  },
})
