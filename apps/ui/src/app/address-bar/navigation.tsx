import { activeTab, glyphIcon, IconButton } from "@ferrune/interface/kit"
import { classList } from "../class-list.ts"
import type { RegionProps } from "../rules.ts"

/** The sidebar button, Back and Forward. */
export const NavigationButtons = ({ model: { browser }, send }: RegionProps) => {
  const tab = activeTab(browser)
  const sidebarShown = browser?.sidebarVisible !== false
  return (
    <>
      <IconButton
        icon="sidebar"
        label={sidebarShown ? "Hide Sidebar" : "Show Sidebar"}
        aria-expanded={sidebarShown}
        onClick={() => send({ _tag: "ClickedToggleSidebar" })}
      />
      <IconButton icon="back" label="Back" disabled={!tab?.canGoBack} onClick={() => send({ _tag: "ClickedBack" })} />
      <IconButton
        icon="forward"
        label="Forward"
        disabled={!tab?.canGoForward}
        onClick={() => send({ _tag: "ClickedForward" })}
      />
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
