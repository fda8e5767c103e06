import type { AppIcon, Scheme } from "@ferrune/protocol"

export const DOCK_ICONS_DIR = "dock-icons"

interface DockIcon {
  readonly icon: AppIcon
  readonly scheme: Scheme
  /** Whether another icon was shown in this run. */
  readonly changed: boolean
  readonly packaged: boolean
}

/** Nothing while the packaged application's own icon is the right one. */
export const dockIconFile = ({ icon, scheme, changed, packaged }: DockIcon): string | undefined => {
  if (icon !== "Default") return `${icon}.png`
  return packaged && !changed ? undefined : `Default-${scheme}.png`
}
