import type { ActionId, BrowserState, ShellCommand } from "@ferrune/protocol"
import type { ActionSource } from "../../core/commands/actions/handlers.ts"
import type { Feature } from "../../core/feature.ts"
import type { Telemetry } from "./telemetry.ts"
import { actionUsage, commandUsage, launchUsage, processGoneUsage, type UsageEvent } from "./usage-event.ts"

interface UsageOptions {
  readonly telemetry: Pick<Telemetry, "record" | "enabled" | "asked" | "setEnabled" | "reports">
  /** Whether the private profile is shown, of which nothing is told. */
  readonly isPrivate: () => boolean
  readonly publish: () => void
}

/** What is told of the browser's use, and the user's word on it. */
export const makeUsage = ({ telemetry, isPrivate, publish }: UsageOptions) => {
  const recordOpenly = (event: () => UsageEvent | undefined) => {
    if (!telemetry.reports || isPrivate()) return
    const usage = event()
    if (usage !== undefined) telemetry.record(usage)
  }

  return {
    commands: {
      SetUsageSharing: ({ enabled }) => {
        telemetry.setEnabled(enabled)
        publish()
      },
    },
    state: () => ({ usageSharing: telemetry.enabled(), usageAsked: telemetry.asked() }),
    launched: (state: () => BrowserState) => {
      if (telemetry.reports) telemetry.record(launchUsage(state()))
    },
    ranCommand: (command: ShellCommand) => recordOpenly(() => commandUsage(command)),
    ranAction: (id: ActionId, from: ActionSource) => recordOpenly(() => actionUsage(id, from)),
    lostProcess: (process: string, reason: string) => telemetry.record(processGoneUsage(process, reason)),
  } satisfies Feature & Record<string, unknown>
}

export type Usage = ReturnType<typeof makeUsage>
