/*
 * Puts the window together and ties it to the update loop. Browser states come in through the
 * subscription as messages, `update` makes the next model, and `Window` draws all regions from it.
 * What concerns more than one region, such as a hidden sidebar or a drag under way, goes on the
 * outermost element as classes and CSS variables, where styles for everything inside can use it.
 */
import { component, WithMounts } from "@ferrune/interface/runtime"
import { currentTheme, themeVariables, veilAlpha, windowOpacityOf } from "@ferrune/interface/theme"
import { SIDE_PANEL_WIDTH, SIDEBAR_WIDTH, SPLIT_GAP } from "@ferrune/protocol"
import { browserStates } from "../bridge/index.ts"
import { TopBar, UnifiedBar } from "./address-bar/view.tsx"
import { classList } from "./class-list.ts"
import type { Message } from "./message.ts"
import { initialModel, type Model } from "./model.ts"
import { ContentArea } from "./pages/view.tsx"
import { Backdrops } from "./profiles/backdrops.tsx"
import type { RegionProps } from "./rules.ts"
import { Sidebar, SidebarEdge } from "./sidebar/view.tsx"
import { TellNews } from "./status/news.ts"
import { update } from "./update.ts"

/**
 * `browser` may be null. The explicit checks keep "own-buttons" and "side-panel-open" off in that
 * case, since an undefined value would also differ from "System" or null.
 */
const classesOf = ({ browser, resizeFrom, splitResize }: Model): string => {
  const { scheme } = currentTheme(browser).backdrop
  const classes = {
    "sidebar-hidden": browser?.sidebarVisible === false,
    "own-buttons": browser !== null && browser.windowButtons !== "System",
    "no-window-buttons": browser?.windowButtons === "Hidden",
    "address-in-sidebar": browser?.addressBar === "Sidebar",
    "address-unified": browser?.addressBar === "Unified",
    resizing: resizeFrom !== null,
    "resizing-split": splitResize !== null,
    "side-panel-open": browser !== null && browser.sidePanel !== null,
  }
  return classList(classes, `app theme theme-${scheme.toLowerCase()}`)
}

/**
 * Falls back to the default sidebar width without a browser. The side panel's room includes the
 * gap beside it, and is "0px" when there is no panel.
 */
const styleOf = ({ browser }: Model) => {
  const { backdrop } = currentTheme(browser)
  return {
    ...themeVariables(backdrop),
    "--veil": String(veilAlpha(backdrop.scheme, windowOpacityOf(browser))),
    "--sidebar-width": `${browser?.sidebarWidth ?? SIDEBAR_WIDTH}px`,
    "--side-panel-room": browser?.sidePanel == null ? "0px" : `${SIDE_PANEL_WIDTH + SPLIT_GAP}px`,
  }
}

/**
 * At most one bar is drawn; with the address in the sidebar there is none. The news element waits
 * for a browser, whose state `TellNews` is given.
 */
const Window = ({ model, send }: RegionProps) => (
  <div class={classesOf(model)} style={styleOf(model)}>
    <Backdrops browser={model.browser} />
    {model.browser?.addressBar === "TopBar" ? <TopBar model={model} send={send} /> : null}
    {model.browser?.addressBar === "Unified" ? <UnifiedBar model={model} send={send} /> : null}
    <Sidebar model={model} send={send} />
    <SidebarEdge model={model} send={send} />
    <ContentArea model={model} send={send} />
    {model.browser === null ? null : (
      <WithMounts mounts={[TellNews({ browser: model.browser })]}>
        <div class="news" role="status" />
      </WithMounts>
    )}
  </div>
)

export const App = component<{}, Model, Message>({
  name: "App",
  init: () => [initialModel],
  update,
  subscriptions: () => [browserStates((state) => ({ _tag: "ChangedBrowserState", state }))],
  view: (model, send) => <Window model={model} send={send} />,
})
