import { Effect } from "effect"
import type { BrowserContext } from "../../core/context.ts"
import { Telemetry } from "./telemetry-service.ts"
import { makeUsage } from "./usage.ts"

export const usageOf = (browser: BrowserContext) =>
  Effect.map(Telemetry, (telemetry) =>
    makeUsage({ telemetry, isPrivate: () => browser.profile.private, publish: browser.publish }),
  )
