import { setTimeout as wait } from "node:timers/promises"
import type { HostDocument } from "../host/host-document.ts"
import type { ControlledFrame } from "../page/frames/controlled-frame.ts"
import type { PageFrame } from "../page/frames/frame-tree.ts"
import type { NativePage } from "../page/page.ts"
import type { HeardProbe } from "../shared/keyboard/kept-keys.ts"
import { sendProbe } from "./given-keys.ts"

/**
 * Where the next key goes in a window. Chromium moves the keyboard late and doesn't tell, so a key that no keyboard has
 * is sent to find out.
 */

/** A frame of a page, or the interface's documents. */
export type Place = { readonly page: NativePage; readonly frame: PageFrame } | "Interface"

const ARRIVES_WITHIN_MS = 300
/** Who has heard a key tells it on another way than Chromium that the key is dealt with. */
const TOLD_WITHIN_MS = 30
const MOVES_WITHIN_MS = 500
const PAUSE_MS = 300
const PAUSES_WITHIN_MS = 500
/** Text that is being composed would be cut off. */
const COMPOSES_WITHIN_MS = 3_000

type Found = Partial<HeardProbe> & { readonly place?: Place }

const probes = new Map<string, (found: Found) => void>()

/** The key arrived there. */
export const hearProbe = (probe: HeardProbe, place: Place): void => probes.get(probe.key)?.({ ...probe, place })

/** Nothing where no script of ours hears keys. */
const find = async ({ session }: HostDocument): Promise<Found> => {
  const { key, sent } = sendProbe(session)
  const heard = new Promise<Found>((resolve) => probes.set(key, resolve))
  const found = await Promise.race([heard, sent.then(() => wait(TOLD_WITHIN_MS)), wait(ARRIVES_WITHIN_MS)])
  probes.delete(key)
  return found ?? {}
}

/** Milliseconds since the user typed something; none where nobody heard. */
export const restOf = async (host: HostDocument): Promise<number | undefined> => (await find(host)).since

/** What has the keyboard, once the user pauses, as most do between words. A hasty caller only lets text be composed. */
export const whenPausing = async (host: HostDocument, isHasty: boolean): Promise<Place | undefined> => {
  for (const start = performance.now(); ; ) {
    const { place, since = PAUSE_MS, isComposing = false } = await find(host)
    const missing = (isComposing ? COMPOSES_WITHIN_MS : PAUSE_MS) - since
    const patience = start + (isComposing ? COMPOSES_WITHIN_MS : PAUSES_WITHIN_MS) - performance.now()
    if (missing <= 0 || patience <= 0 || (isHasty && !isComposing)) return place
    await wait(Math.min(missing, patience))
  }
}

/** Waits until the keyboard is where it is wanted, and gives where it came to. */
export const whenMoved = async (
  host: HostDocument,
  isWanted: (place: Place | undefined) => boolean,
): Promise<Place | undefined> => {
  const deadline = performance.now() + MOVES_WITHIN_MS
  for (;;) {
    const { place, isPassing } = await find(host)
    if ((!isPassing && isWanted(place)) || performance.now() > deadline) return place
  }
}

/** What shows the page that has the keyboard. */
export const shownAt = (place: Place | undefined): ControlledFrame | undefined =>
  typeof place === "object" ? place.page.frame : undefined

export const frameAt = (place: Place | undefined): PageFrame | undefined =>
  typeof place === "object" ? place.frame : undefined
