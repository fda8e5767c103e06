/*
 * Names what can happen at the address bar: clicks, and the ends of waits and measurements that
 * those clicks began. A null `menu` means the button for all menus.
 */
import type { AppMenu, Rect } from "@ferrune/protocol"

export type AddressBarMessage =
  | { readonly _tag: "ClickedAddress" }
  | { readonly _tag: "ClickedCopyLink" }
  | { readonly _tag: "CompletedWaitAfterCopy" }
  | { readonly _tag: "ClickedSiteControls" }
  | { readonly _tag: "CompletedMeasureSiteControls"; readonly anchor: Rect | null }
  | { readonly _tag: "ClickedReload" }
  | { readonly _tag: "ClickedAppMenu"; readonly menu: AppMenu | null }
  | { readonly _tag: "CompletedMeasureAppMenu"; readonly menu: AppMenu | null; readonly anchor: Rect | null }
