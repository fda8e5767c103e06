/*
 * Connects usage reporting to the browser's services. `isPrivate` is a function, so the shown
 * profile is read at each call.
 */
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import { Telemetry } from "./telemetry-service.ts"
import { makeUsage } from "./usage.ts"

export const usageOf = (browser: Pick<Cores, "profiles" | "window">) =>
  Effect.map(Telemetry, (telemetry) =>
    makeUsage({ telemetry, isPrivate: () => browser.profiles.shown.private, publish: browser.window.publish }),
  )
