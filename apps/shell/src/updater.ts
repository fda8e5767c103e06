import { Desktop } from "@ferrune/engine"
import type { UpdateState } from "@ferrune/protocol"
import { Context, Effect, Layer } from "effect"
import { makeTimer } from "./timer.ts"

const FAILURE_SHOWN = "12 seconds"

export interface Updates {
  readonly state: () => UpdateState
  readonly setBetaUpdates: (enabled: boolean) => void
  /** A check that the user asked for. */
  readonly check: () => void
  /** Quits and installs, once a build is `Ready`. */
  readonly restart: () => void
  /** Gives a function that removes the listener. */
  readonly onChange: (listener: () => void) => () => void
}

type Copy = Pick<Desktop["Service"], "version" | "isPackaged">

/** Without a feed nothing is ever checked or downloaded: a user who asks is told why, for a while. */
export const withoutFeed = Effect.fnUntraced(function* ({ version, isPackaged }: Copy) {
  const dismissal = yield* makeTimer
  const listeners = new Set<() => void>()
  const idle: UpdateState = { version, status: { _tag: "Idle" }, manual: false }
  const message = isPackaged
    ? "Updates are turned off (VESK_UPDATES=0)."
    : "Updates only work in a released Vesk, not one run from its source."
  let state = idle

  const change = (next: UpdateState) => {
    state = next
    for (const listener of listeners) listener()
  }
  const dismiss = Effect.sync(() => change(idle))

  return {
    state: () => state,
    setBetaUpdates: () => {},
    check: () => {
      change({ version, status: { _tag: "Failed", message }, manual: true })
      dismissal.restart(FAILURE_SHOWN, dismiss)
    },
    restart: () => {},
    onChange: (listener) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  } satisfies Updates
})

export class Updater extends Context.Service<Updater, Updates>()("vesk/Updater") {
  static readonly disabled = Layer.effect(Updater, Effect.flatMap(Desktop, withoutFeed))
}
