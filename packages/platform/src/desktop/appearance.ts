/*
 * Holds one appearance for the whole application, taken from whichever window reported last. Each
 * window that opens is listened to and also asked once, and both ways lead to the same update.
 */
import { Emitter } from "../emitter.ts"
import type { HostDocument } from "../host/host-document.ts"
import type { Appearance } from "../shared/host-events.ts"
import type { Windows } from "../window/windows.ts"

interface AppearanceEvents {
  readonly changed: undefined
}

/** The system's colours and motion as Chromium finds them out: light and lively until there is a window. */
export class SystemAppearance extends Emitter<AppearanceEvents> {
  #current: Appearance = { isDark: false, isMotionReduced: false }

  constructor(windows: Windows) {
    super()
    windows.on("opened", (host) => this.#follow(host))
  }

  get isDark(): boolean {
    return this.#current.isDark
  }

  get isMotionReduced(): boolean {
    return this.#current.isMotionReduced
  }

  #follow(host: HostDocument): void {
    // Listening comes before asking, so a change during the call isn't missed.
    host.on("appearance.changed", (appearance: Appearance) => this.#take(appearance))
    host.call("appearance.read").then(
      (appearance) => this.#take(appearance),
      (cause: unknown) => host.isClosed || console.error("The system's appearance is unknown", cause),
    )
  }

  #take(next: Appearance): void {
    const { isDark, isMotionReduced } = this.#current
    // Stored before the event, so listeners read the new values. A second window that reports the
    // same change finds no difference and emits nothing.
    this.#current = next
    if (next.isDark !== isDark || next.isMotionReduced !== isMotionReduced) this.emit("changed", undefined)
  }
}
