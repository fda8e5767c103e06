import type { BrowserState } from "@ferrune/protocol"
import { browserStates } from "../bridge/index.ts"
import { component, type Next } from "../runtime/index.ts"
import { currentTheme, themeVariables } from "../theme/index.ts"

type Model = { readonly browser: BrowserState | null }
type Message = { readonly _tag: "ChangedBrowserState"; readonly state: BrowserState }

const update = (model: Model, message: Message): Next<Model, Message> => [{ ...model, browser: message.state }]

const view = ({ browser }: Model) => {
  const { backdrop } = currentTheme(browser)
  return (
    <div class={`app theme theme-${backdrop.scheme.toLowerCase()}`} style={themeVariables(backdrop)}>
      <div class="backdrop" />
    </div>
  )
}

export const App = component<{}, Model, Message>({
  name: "App",
  init: () => [{ browser: null }],
  update,
  subscriptions: () => [browserStates((state) => ({ _tag: "ChangedBrowserState", state }))],
  view,
})
