import { manageOrigin, type Tab } from "@ferrune/protocol"

export type PlaceTab = Pick<Tab, "id" | "title" | "url" | "asleep">

/** Where the window is: every request of the workspace's tools carries it, and is dropped once it no longer holds. */
export type Place = {
  readonly profile: string
  /** The workspace's key, or the empty text. */
  readonly scope: string
  /** The shown tab and its address, both empty when none is shown. */
  readonly tab: string
  readonly url: string
  readonly tabs: ReadonlyArray<PlaceTab>
}

const SIGNED_IN_PAGE = /^\/manage(?!\/log(?:in|out)(?:[/?#]|$))/

/** Whether the user is signed in to the management app, as far as its tabs tell. */
export const hasManagementPage = (tabs: ReadonlyArray<Pick<Tab, "url">>, origin: string = manageOrigin): boolean =>
  origin !== "" && tabs.some(({ url }) => url.startsWith(origin) && SIGNED_IN_PAGE.test(url.slice(origin.length)))
