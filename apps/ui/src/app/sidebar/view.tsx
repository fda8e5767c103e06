import { SidebarBars } from "../address-bar/view.tsx"
import type { RegionProps } from "../rules.ts"

export const Sidebar = ({ model, send }: RegionProps) => (
  <aside class="sidebar" inert={model.browser?.sidebarVisible === false}>
    <SidebarBars model={model} send={send} />
  </aside>
)
