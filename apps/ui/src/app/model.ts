import type { BrowserState } from "@ferrune/protocol"
import { type AddressBarModel, addressBar } from "./address-bar/model.ts"
import { type DragModel, noDrag } from "./drag/model.ts"
import { type PagesModel, pages } from "./pages/model.ts"
import { type SidebarModel, sidebar } from "./sidebar/model.ts"
import { type TabsModel, tabs } from "./tabs/model.ts"

/** The browser's state as shown, and the few facts of gestures that are still going on. */
export type Model = {
  readonly browser: BrowserState | null
} & AddressBarModel &
  DragModel &
  PagesModel &
  SidebarModel &
  TabsModel

export const initialModel: Model = {
  browser: null,
  ...addressBar,
  ...noDrag,
  ...pages,
  ...sidebar,
  ...tabs,
}
