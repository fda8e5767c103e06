import { ownGlobal } from "../../shared/own-global.ts"
import type {} from "./driver.ts"

declare global {
  var ferruneNarrowing: boolean | undefined
}

/** Tells of fingers that close over a magnified page. The window can't get smaller than it is, and so never notices them. */
const watchNarrowing = (): void => {
  if (ownGlobal("ferruneNarrowing")) return
  globalThis.ferruneNarrowing = true
  const PASSIVE = { capture: true, passive: true }
  const tell = (event: Event, factor: number): void => {
    // The page may have a use for the pinch itself.
    if (event.isTrusted && factor < 1) setTimeout(() => event.defaultPrevented || ferrune.send("narrowed", factor))
  }

  // This is how a touchpad's pinch comes, shrunk like every length in a magnified page.
  const factorOf = ({ deltaY }: WheelEvent) => Math.exp((-deltaY * (visualViewport?.scale ?? 1)) / 100)
  addEventListener("wheel", (event) => event.ctrlKey && tell(event, factorOf(event)), PASSIVE)

  let lastSpan = 0
  const follow = (event: TouchEvent): void => {
    const [one, other] = event.touches
    const span = one && other ? Math.hypot(one.screenX - other.screenX, one.screenY - other.screenY) : 0
    if (event.type === "touchmove" && span > 0 && lastSpan > 0) tell(event, span / lastSpan)
    lastSpan = span
  }
  for (const type of ["touchstart", "touchmove"] as const) addEventListener(type, follow, PASSIVE)
}

watchNarrowing()
