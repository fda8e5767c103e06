import type { RegionProps } from "../rules.ts"
import { NewTabPage } from "./new-tab-page.tsx"
import { Panes } from "./panes.tsx"
import { SidePanelFrame } from "./side-panel.tsx"

/** The pages and whatever lies beside them or in their place. */
export const ContentArea = ({ model: { browser }, send }: RegionProps) =>
  browser === null ? null : (
    <>
      {browser.activeTabId === null ? (
        <NewTabPage browser={browser} send={send} />
      ) : (
        <Panes browser={browser} send={send} />
      )}
      {browser.sidePanel === null ? null : <SidePanelFrame panel={browser.sidePanel} />}
    </>
  )
