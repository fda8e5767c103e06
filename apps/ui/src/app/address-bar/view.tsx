import { activeTab, systemWindowButtons } from "@ferrune/interface/kit"
import { barColors } from "@ferrune/interface/theme"
import type { ModelProps, RegionProps } from "../rules.ts"
import { AgentBar } from "../status/agent-bar.tsx"
import { AddressBox } from "./address-box.tsx"
import { AppMenuButton, AppMenus } from "./app-menus.tsx"
import { NavigationButtons, ReloadButton } from "./navigation.tsx"
import { Toolbar } from "./toolbar.tsx"
import { TitleBarButtons, WindowCaptionButtons } from "./window-buttons.tsx"

/** While the sidebar is there, it tells of them. */
const Agents = ({ model }: ModelProps) => (model.browser?.sidebarVisible === false ? <AgentBar model={model} /> : null)

/** Buttons that don't fit are on a further line, which the keyboard brings into sight. Without it the first one is back. */
const showsFirstLine = {
  onFocusOut: ({ target }: FocusEvent) => (target as Element).parentElement?.scrollTo(0, 0),
}

/** The bar above the pages, in the colour of the active one. */
export const TopBar = ({ model, send }: RegionProps) => {
  const { browser } = model
  const holdsCaption = browser?.windowButtons === "Windows" && !browser.sidebarVisible
  return (
    <header class="top-bar title-row" {...showsFirstLine} style={barColors(activeTab(browser)?.color ?? null)}>
      {holdsCaption ? <WindowCaptionButtons /> : null}
      <NavigationButtons model={model} />
      <ReloadButton model={model} send={send} />
      <AddressBox model={model} send={send} place="TopBar" />
      <Agents model={model} />
      <Toolbar model={model} />
    </header>
  )
}

/** The bar across the whole window. */
export const UnifiedBar = ({ model, send }: RegionProps) => (
  <header class="unified-bar title-row" {...showsFirstLine}>
    <div>
      <AppMenus send={send} />
      <NavigationButtons model={model} />
    </div>
    <AddressBox model={model} send={send} place="Unified" />
    <div>
      <Agents model={model} />
      <Toolbar model={model} />
      {model.browser?.windowButtons === "Hidden" ? null : <WindowCaptionButtons />}
    </div>
  </header>
)

/** What begins the sidebar: the title bar and, where it has its place there, the address. */
export const SidebarBars = ({ model, send }: RegionProps) => {
  const place = model.browser?.addressBar
  if (place === "Unified") return null
  return (
    <>
      <header class="title-bar title-row">
        <TitleBarButtons model={model} />
        {systemWindowButtons(model.browser) ? null : <AppMenuButton send={send} />}
        {place === "Sidebar" ? (
          <span class="navigation">
            <NavigationButtons model={model} />
            <ReloadButton model={model} send={send} />
          </span>
        ) : null}
      </header>
      {place === "Sidebar" ? <AddressBox model={model} send={send} place="Sidebar" /> : null}
    </>
  )
}
