/*
 * Opens the preview of a product when a press on it lasts 550 ms, or at once when a context menu
 * is asked for. Pressing down starts a timer; lifting, leaving or moving stops it. The press that
 * led to a preview is noted in a set that the handling of presses reads to hold back its click.
 */
import type { TillElement, TillEvent, TillPointerEvent } from "../environment.ts"
import type { Till } from "../till.ts"

const LONG_PRESS_MS = 550
const STILL_PX = 6

/** Where presses began that have shown an article. They do nothing else. */
export const showing = new WeakSet<object>()

const itemUnder = ({ settings }: Till, target: TillElement): string | undefined => {
  const action = target.closest("[data-act]")?.getAttribute("data-act") ?? ""
  // "prod:shirt" gives "shirt". The cut is made for other actions, too, so the prefix is tested
  // before the result is used.
  const itemId = action.slice("prod:".length)
  return action.startsWith("prod:") && settings.itemOf.has(itemId) ? itemId : undefined
}

/** A long press on a product shows it instead of selling it. */
export const listenForLongPress = (till: Till): void => {
  const { document, setTimeout, clearTimeout } = till.environment
  const root = document.getElementById("pos-root")
  let timer: unknown
  const cancel = (): void => clearTimeout(timer)
  const preview = (itemId: string): void => till.open({ kind: "preview", itemId })

  const listen = (type: string, listener: (event: TillPointerEvent) => void): void =>
    root?.addEventListener(type, listener as unknown as (event: TillEvent) => void)

  listen("pointerdown", (down) => {
    cancel()
    const itemId = itemUnder(till, down.target)
    if (down.button !== 0 || itemId === undefined) return
    timer = setTimeout(() => {
      // Noted under the event object itself, so whoever asks later must hold the same object.
      showing.add(down)
      preview(itemId)
    }, LONG_PRESS_MS)
  })
  for (const type of ["pointerup", "pointercancel", "pointerleave"]) listen(type, cancel)
  listen("pointermove", ({ movementX, movementY }) => {
    // Compared for a single move event: 7 px stops the timer, 6 px doesn't.
    if (Math.max(Math.abs(movementX), Math.abs(movementY)) > STILL_PX) cancel()
  })
  listen("contextmenu", (event) => {
    const itemId = itemUnder(till, event.target)
    if (itemId === undefined) return
    event.preventDefault()
    // Otherwise a running timer would open the preview a second time.
    cancel()
    preview(itemId)
  })
}
