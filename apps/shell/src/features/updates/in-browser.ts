import { updateBusy } from "@ferrune/protocol"
import { Effect } from "effect"
import type { Cores } from "../../core/cores.ts"
import type { Feature } from "../../core/feature.ts"
import { Updater } from "./native-updater.ts"

export const updatesOf = Effect.fnUntraced(function* ({
  window,
  commands,
  desktop,
}: Pick<Cores, "commands" | "desktop" | "window">) {
  const updater = yield* Updater
  updater.setBetaUpdates(window.prefs.betaUpdates)
  yield* Effect.acquireRelease(
    Effect.sync(() => updater.onChange(window.publish)),
    (stop) => Effect.sync(stop),
  )
  return {
    state: () => ({ update: updater.state() }),
    commands: {
      SetBetaUpdates: ({ enabled }) => {
        if (updateBusy(updater.state().status) || !window.changeLayout({ betaUpdates: enabled })) return
        updater.setBetaUpdates(enabled)
        if (desktop.isPackaged) updater.check()
      },
    },
    actions: {
      CheckForUpdates: () => {
        // The answer shows there.
        window.showSidebar()
        updater.check()
      },
      RestartToUpdate: () => commands.afterAskingAboutDownloads(updater.restart),
    },
  } satisfies Feature
})
