import { Context, type Effect } from "effect"
import type { Session } from "./session.ts"
import type { View } from "./view.ts"

type Side = "Chromium" | "WebKit"

/** A second engine for chosen sites: within this window, or in another browser. */
export type EngineTrialForm =
  | {
      readonly current: "Hybrid"
      readonly isChromium: (view: View) => boolean
      readonly createWebKit: (session: Session) => View
      readonly carryCookies: (session: Session, url: string, to: Side, mode: "Fill" | "Replace") => Effect.Effect<void>
    }
  | { readonly current: Side; readonly open: (address: string) => void }

export const EngineTrial = Context.Reference<EngineTrialForm | undefined>("vesk/EngineTrial", {
  defaultValue: () => undefined,
})
