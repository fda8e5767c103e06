import { Context, type Effect } from "effect"
import type { SessionFailed } from "./errors.ts"
import type { Session } from "./session.ts"
import type { View } from "./view.ts"

/** What shows a page. */
export type PageEngine = "Chromium" | "WebKit"

/** A second engine for chosen sites: within this window, or in another browser. */
export type EngineTrialForm =
  | {
      readonly current: "Hybrid"
      readonly isChromium: (view: View) => boolean
      readonly createWebKit: (session: Session) => View
      readonly carryCookies: (
        session: Session,
        url: string,
        to: PageEngine,
        mode: "Fill" | "Replace",
      ) => Effect.Effect<void, SessionFailed>
    }
  | { readonly current: PageEngine; readonly open: (address: string) => void }

export const EngineTrial = Context.Reference<EngineTrialForm | undefined>("vesk/EngineTrial", {
  defaultValue: () => undefined,
})
