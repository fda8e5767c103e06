import type { RegionProps } from "../rules.ts"

/** The bar above the pages. */
export const TopBar = (_: RegionProps) => <header class="top-bar" />

/** The bar across the whole window. */
export const UnifiedBar = (_: RegionProps) => <header class="unified-bar" />

/** What begins the sidebar: the title bar and, where it has its place there, the address. */
export const SidebarBars = ({ model }: RegionProps) =>
  model.browser?.addressBar === "Unified" ? null : <header class="title-bar" />
