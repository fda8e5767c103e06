/*
 * Draws the sidebar, history and reload buttons. The first three call `act` directly, while Reload
 * sends a message because the model has to count its clicks: the count is the glyph's `key`, and a
 * new key replaces the element.
 */
import { activeTab, glyphIcon, IconButton } from "@ferrune/interface/kit"
import { act } from "../../bridge/index.ts"
import { classList } from "../class-list.ts"
import type { ModelProps, RegionProps } from "../rules.ts"

/** The sidebar button, Back and Forward. */
export const NavigationButtons = ({ model: { browser } }: ModelProps) => {
  // Without a tab both flags are undefined, which disables Back and Forward.
  const tab = activeTab(browser)
  // Only an explicit false counts as hidden, so the sidebar passes for shown until a browser state
  // is there.
  const sidebarShown = browser?.sidebarVisible !== false
  return (
    <>
      <IconButton
        icon="sidebar"
        label={sidebarShown ? "Hide Sidebar" : "Show Sidebar"}
        aria-expanded={sidebarShown}
        onClick={() => act("ToggleSidebar")}
      />
      <IconButton icon="back" label="Back" disabled={!tab?.canGoBack} onClick={() => act("GoBack")} />
      <IconButton icon="forward" label="Forward" disabled={!tab?.canGoForward} onClick={() => act("GoForward")} />
    </>
  )
}

/** Each click makes the glyph anew, which turns it once more. */
export const ReloadButton = ({ model: { browser, reloads }, send }: RegionProps) => (
  <button
    type="button"
    class="icon-button ink"
    title="Reload"
    aria-label="Reload"
    disabled={activeTab(browser) === null}
    onClick={() => send({ _tag: "ClickedReload" })}
  >
    <span key={reloads} class={classList({ turned: reloads > 0 }, "reload")}>
      {glyphIcon("reload")}
    </span>
  </button>
)
