/*
 * Connects the browser's commands and moments to the telemetry service and shows the user's answer
 * in the browser state. Commands, actions and agent connections go through `recordOpenly`, which
 * keeps quiet in a private profile; launches and lost processes don't.
 */
import type { ActionId, BrowserState, ShellCommand } from "@ferrune/protocol"
import { Effect } from "effect"
import type { ActionSource } from "../../core/commands/actions/handlers.ts"
import type { Cores } from "../../core/cores.ts"
import type { Feature } from "../../core/feature.ts"
import { Telemetry } from "./telemetry-service.ts"
import { actionUsage, commandUsage, launchUsage, processGoneUsage, type UsageEvent } from "./usage-event.ts"

/** What is told of the browser's use, and the user's word on it. */
export const makeUsage = Effect.fnUntraced(function* (browser: Pick<Cores, "profiles" | "window">) {
  const telemetry = yield* Telemetry
  const recordOpenly = (event: () => UsageEvent | undefined) => {
    // Checked before `event` is called, so nothing is even put together for a private profile.
    if (!telemetry.reports || browser.profiles.shown.private) return
    const usage = event()
    if (usage !== undefined) telemetry.record(usage)
  }

  return {
    commands: {
      SetUsageSharing: ({ enabled }) => {
        telemetry.setEnabled(enabled)
        // Publishing right away is enough: `setEnabled` changes the consent at once and leaves
        // only saving and sending to a fiber.
        browser.window.publish()
      },
    },
    state: () => ({ usageSharing: telemetry.enabled(), usageAsked: telemetry.asked() }),
    launched: (state: () => BrowserState) => {
      if (telemetry.reports) telemetry.record(launchUsage(state()))
    },
    ranCommand: (command: ShellCommand) => recordOpenly(() => commandUsage(command)),
    ranAction: (id: ActionId, from: ActionSource) => recordOpenly(() => actionUsage(id, from)),
    agentConnected: () => recordOpenly(() => ({ name: "agent_connected", attributes: {} })),
    // Needs no check of its own, as `record` ignores events where nothing is reported.
    lostProcess: (process: string, reason: string) => telemetry.record(processGoneUsage(process, reason)),
  } satisfies Feature & Record<string, unknown>
})

export type Usage = Effect.Success<ReturnType<typeof makeUsage>>
