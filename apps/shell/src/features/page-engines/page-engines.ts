import type { Engine, Page, View } from "@ferrune/engine"
import type { TabId } from "@ferrune/protocol"
import type { Feature } from "../../core/feature.ts"
import type { ProfileRecord, TabRecord } from "../../core/state/records.ts"

/** In which engine pages are shown, as far as tabs must know. */
export interface PageEngines extends Feature {
  /** A page for the tab that wakes, in the tab's engine. */
  readonly createView: (tab: TabRecord) => View
  /** A page for an address that is no tab's yet. */
  readonly createPeek: (owner: ProfileRecord, url: string) => View
  /** Runs the page's first load, which the cookies of the other engine may have to come before. */
  readonly whenSignedIn: (tab: TabRecord, page: Page, url: string, load: () => void) => void
  readonly whenPeekSignedIn: (owner: ProfileRecord, page: Page, url: string, load: () => void) => void
  /** The tab has this page from now on. */
  readonly attached: (tab: TabRecord, view: View) => void
  /** Extensions know the pages of Chromium alone. */
  readonly keepInChromium: (tab: TabRecord) => void
  /** Whether the address went to another browser instead of a tab here. */
  readonly openedOutside: (url: string) => boolean
  /** Whether the tab goes to the address by way of another engine. */
  readonly navigated: (tab: TabRecord, url: string) => boolean
  /** Whether the tab's page left only to come back in the other engine, which it does now. */
  readonly switched: (id: TabId) => boolean
  /** The page objected to being left. */
  readonly stayed: (id: TabId) => void
}

const no = () => false
const nothing = () => {}

/** Every page is Chromium's. */
export const oneEngine = (engine: () => Pick<Engine["Service"], "createPageView">): PageEngines => ({
  createView: ({ profile }) => engine().createPageView(profile.session),
  createPeek: ({ session }) => engine().createPageView(session),
  whenSignedIn: (_tab, _page, _url, load) => load(),
  whenPeekSignedIn: (_owner, _page, _url, load) => load(),
  attached: nothing,
  keepInChromium: nothing,
  openedOutside: no,
  navigated: no,
  switched: no,
  stayed: nothing,
})
