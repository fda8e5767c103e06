/*
 * Turns a keyboard event into plain data with a time comparable across documents: the stamp is
 * first shifted onto this document's clock, because `pressTime` adds this document's own
 * `timeOrigin`.
 */
import type { HeldKey } from "../scripts/keys.ts"
import { pressTime } from "./press-time.ts"

/** Each document of the interface counts from its own start. */
export const timeOf = ({ timeStamp, view }: KeyboardEvent): number =>
  timeStamp + (view ?? window).performance.timeOrigin - performance.timeOrigin

export const heldKeyOf = (event: KeyboardEvent): HeldKey => ({
  key: event.key,
  code: event.code,
  control: event.ctrlKey,
  shift: event.shiftKey,
  alt: event.altKey,
  meta: event.metaKey,
  keyCode: event.keyCode,
  location: event.location,
  isRepeat: event.repeat,
  time: pressTime(timeOf(event)),
})
