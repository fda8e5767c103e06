/*
 * Runs a window around a single offline page, found by id in quarnPilots. Messages about the page
 * go through the shared updatePage, while browser state and window buttons are handled here. Once
 * an update leaves the page null, the window is asked to close. The browser state arrives by
 * subscription and is null until then, so the theme and the title bar must be drawn without it at
 * first.
 */
import { CaptionButtons, systemWindowButtons } from "@ferrune/interface/kit"
import { component, type Next, onDocument } from "@ferrune/interface/runtime"
import { currentTheme, themeVariables } from "@ferrune/interface/theme"
import { type BrowserState, quarnPilots, type WindowButton } from "@ferrune/protocol"
import { PageFrame } from "../app/offline-pages/dialog.tsx"
import type { Message as PageMessage } from "../app/offline-pages/message.ts"
import type { OpenPage } from "../app/offline-pages/model.ts"
import { waitingFor } from "../app/offline-pages/patience.ts"
import { update as updatePage } from "../app/offline-pages/update.ts"
import { browserStates, sendCommand } from "../bridge/index.ts"

type Args = { readonly id: string }
type Model = { readonly browser: BrowserState | null; readonly page: OpenPage | null }
type Message =
  | PageMessage
  | { readonly _tag: "ChangedBrowserState"; readonly state: BrowserState }
  | { readonly _tag: "ClickedWindowButton"; readonly button: WindowButton }

const pilotOf = (id: string) => quarnPilots.find((pilot) => pilot.id === id)

const press = (button: WindowButton) => sendCommand({ _tag: "PressWindowButton", button })

const update = (model: Model, message: Message): Next<Model, Message> => {
  switch (message._tag) {
    case "ChangedBrowserState":
      return [{ ...model, browser: message.state }]
    case "ClickedWindowButton":
      return [model, [press(message.button)]]
    // Any other tag belongs to the page. If the page is null afterwards, its own commands are
    // dropped and the window's Close takes their place.
    default: {
      const [{ page }, commands = []] = updatePage(model, message)
      return [{ ...model, page }, page === null ? [press("Close")] : commands]
    }
  }
}

/** A window for one offline page, which it can't leave. */
export const OfflineWindow = component<Args, Model, Message>({
  name: "OfflineWindow",
  init: ({ id }) => {
    const pilot = pilotOf(id)
    // An unknown id leaves the page null from the start, and the view then draws the header
    // without a page frame.
    return [{ browser: null, page: pilot ? { id: pilot.id, load: 1, status: "Opening", narrow: false } : null }]
  },
  update,
  // Escape becomes the page's own AskedToClose, so updatePage decides what it does. What
  // waitingFor adds depends on the page, so it can change with each update.
  subscriptions: ({ page }) => [
    browserStates((state) => ({ _tag: "ChangedBrowserState", state })),
    onDocument("keydown", (event) => (event.key === "Escape" ? { _tag: "AskedToClose" } : undefined)),
    ...waitingFor(page),
  ],
  view: ({ browser, page }, send) => {
    // Where the system draws the window's buttons, the header leaves out its own, so there is
    // never a second set.
    const mac = systemWindowButtons(browser)
    return (
      <div class="offline-window theme" style={themeVariables(currentTheme(browser).backdrop)}>
        <header class={mac ? "mod-titlebar" : "mod-titlebar windows-caption"}>
          <span class="label">Ferrune · {pilotOf(page?.id ?? "")?.title}</span>
          {mac ? null : <CaptionButtons press={(button) => send({ _tag: "ClickedWindowButton", button })} />}
        </header>
        {page === null ? null : <PageFrame page={page} send={send} />}
      </div>
    )
  },
})
