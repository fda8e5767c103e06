import { systemWindowButtons } from "@ferrune/interface/kit"
import { component } from "@ferrune/interface/runtime"
import { currentTheme, themeVariables } from "@ferrune/interface/theme"
import { type BrowserState, modCommand } from "@ferrune/protocol"
import { browserStates } from "../bridge/index.ts"

type Args = { readonly id: string; readonly command: string }
type Model = { readonly browser: BrowserState | null }
type Changed = { readonly _tag: "Changed"; readonly state: BrowserState }

/** The frame of a window for one mod command. */
export const ModWindow = component<Args, Model, Changed>({
  name: "ModWindow",
  init: () => [{ browser: null }],
  update: (_, { state }) => [{ browser: state }],
  subscriptions: () => [browserStates((state) => ({ _tag: "Changed", state }))],
  view: ({ browser }, _, { id, command }) => {
    const mod = browser?.mods?.find(({ manifest }) => manifest.id === id)
    return (
      <div class="mod-window theme" style={themeVariables(currentTheme(browser).backdrop)}>
        <header class={systemWindowButtons(browser) ? "mod-titlebar" : "mod-titlebar windows-caption"}>
          {mod?.manifest.name} · {modCommand(mod, command)?.title}
        </header>
      </div>
    )
  },
})
