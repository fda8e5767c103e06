/*
 * Defines what the browser asks about page engines, and the plain answer for a single engine.
 * There each page comes from that engine, loads run at once because no cookies need carrying, and
 * the remaining hooks do nothing or decline.
 */
import type { Engine } from "@ferrune/engine"
import type { PageEngines as Asked } from "../../core/asked.ts"
import type { Handlers } from "../../core/commands/actions/handlers.ts"
import type { Feature } from "../../core/feature.ts"

/** As tabs know them, and what else they add. */
export interface PageEngines extends Asked, Feature {
  readonly actions: Pick<Handlers, "OpenInOtherEngine" | "ToggleSiteEngine">
}

const no = () => false
const nothing = () => {}

/** Every page is Chromium's. */
export const oneEngine = (engine: () => Pick<Engine["Service"], "createPageView">): PageEngines => ({
  // The engine is fetched through a function for each page, not captured once.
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
  actions: { OpenInOtherEngine: nothing, ToggleSiteEngine: nothing },
})
