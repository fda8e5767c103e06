/*
 * Offers the recovery state for each till, and in the embedded demo also ties messages and the
 * visitor's input to one tour.
 */
import type { TillModule } from "../till.ts"
import { ProductTour } from "./product-tour.ts"
import { recoveryState } from "./recovery-state.ts"

/** What the till tells the page around it, and lets it do. */
export const surroundings: TillModule = {
  api: (till) => ({ recoveryState: () => recoveryState(till) }),
  start: (till) => {
    if (!till.settings.embeddedDemo) return
    const { window, document } = till.environment
    const tour = new ProductTour(till)
    window.addEventListener("message", (event: MessageEvent) => tour.take(event))
    const root = document.getElementById("pos-root")
    // Listening in the capture phase ends the tour even where an inner handler stops the event.
    for (const type of ["pointerdown", "keydown"]) root?.addEventListener(type, () => tour.end(), true)
  },
}
