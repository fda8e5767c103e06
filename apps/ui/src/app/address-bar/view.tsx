import { activeTab, systemWindowButtons } from "@ferrune/interface/kit"
import { barColors } from "@ferrune/interface/theme"
import { order } from "../../bridge/index.ts"
import { PinnedExtensions } from "../../extensions/index.ts"
import { ModStrip } from "../../mods/index.ts"
import type { ModelProps, RegionProps } from "../rules.ts"
import { AgentBar } from "../status/agent-bar.tsx"
import { AddressBox } from "./address-box.tsx"
import { AppMenuButton, AppMenus } from "./app-menus.tsx"
import { NavigationButtons, ReloadButton } from "./navigation.tsx"
import { TitleBarButtons, WindowCaptionButtons } from "./window-buttons.tsx"

/** What extensions and mods put beside the address, and the agents, which the sidebar tells of while it is there. */
const Tools = ({ model }: ModelProps) => {
  const { browser } = model
  return browser === null ? null : (
    <>
      {browser.sidebarVisible ? null : <AgentBar model={model} />}
      <PinnedExtensions state={browser} />
      <ModStrip
        state={browser}
        surface="toolbar"
        expand={(id, command) =>
          order({ _tag: "OpenModCommand", profile: browser.activeProfileId, id, command, detach: false })
        }
      />
    </>
  )
}

/** The bar above the pages, in the colour of the active one. */
export const TopBar = ({ model, send }: RegionProps) => {
  const { browser } = model
  const holdsCaption = browser?.windowButtons === "Windows" && !browser.sidebarVisible
  return (
    <header class="top-bar" style={barColors(activeTab(browser)?.color ?? null)}>
      {holdsCaption ? <WindowCaptionButtons /> : null}
      <NavigationButtons model={model} />
      <ReloadButton model={model} send={send} />
      <AddressBox model={model} send={send} place="TopBar" />
      <Tools model={model} />
    </header>
  )
}

/** The bar across the whole window. */
export const UnifiedBar = ({ model, send }: RegionProps) => (
  <header class="unified-bar">
    <div>
      <AppMenus send={send} />
      <NavigationButtons model={model} />
    </div>
    <AddressBox model={model} send={send} place="Unified" />
    <div>
      <Tools model={model} />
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
      <header class="title-bar">
        <TitleBarButtons model={model} />
        {systemWindowButtons(model.browser) ? null : <AppMenuButton send={send} />}
        {place === "Sidebar" ? (
          <span class="navigation">
            <NavigationButtons model={model} />
            <ReloadButton model={model} send={send} />
          </span>
        ) : null}
      </header>
      {place === "Sidebar" ? (
        <>
          <AddressBox model={model} send={send} place="Sidebar" />
          <Tools model={model} />
        </>
      ) : null}
    </>
  )
}
