/** An element of this window, or a frame that isn't ours, by Chromium's name for it. */
type Place = Element | string

const TABS_WITHIN_MS = 1_000

interface Turn {
  readonly to: Place | undefined
  readonly at: number
  /** When the keyboard first came there, where that is a frame that isn't ours. */
  arrival: Arrival | undefined
  /** It has gone elsewhere in this window since. */
  hasLeft: boolean
}

interface Arrival {
  readonly guest: string
  readonly since: number
}

const begin = (to: Place | undefined, at: number): Turn => {
  const arrival = typeof to === "string" ? { guest: to, since: at } : undefined
  return { to, at, arrival, hasLeft: false }
}

/** Where the user last turned, or where the application led them. A frame that isn't ours has the keyboard by right there alone. */
let turned = begin(undefined, 0)
/** Tab led out of a document, and who gets the keyboard first is where the user turned. */
let tabbed: { readonly from: Place | undefined } | undefined

/** Without a place it is an interface document. False for what a busy document tells too late. */
export const turnTo = (to: Place | undefined, at = Date.now()): boolean => {
  // The clock may have been set back since.
  if (at < turned.at && turned.at <= Date.now()) return false
  turned = begin(to, at)
  tabbed = undefined
  return true
}

export const turnedTo = (): Place | undefined => turned.to

/** The application gives the keyboard back to where the user turned before. */
export const returnThere = (): void => {
  turned = { ...turned, arrival: undefined, hasLeft: false }
}

/** Whether it comes there because of that, and nothing else can have led it. */
export const isExpected = ({ guest, since }: Arrival): boolean => {
  turned.arrival ??= { guest, since }
  return turned.arrival.guest === guest && turned.arrival.since === since && !turned.hasLeft
}

export const noteLeaving = (guest: string): void => {
  if (turned.arrival?.guest === guest) turned.hasLeft = true
}

export const hasLeft = (): boolean => turned.hasLeft

export const tabOut = (at: number, from?: Place): void => {
  if (turnTo(undefined, at)) tabbed = { from }
}

/** The keyboard came there then. */
export const arriveIn = (place: Place, at: number): void => {
  if (tabbed && tabbed.from !== place && at >= turned.at && at < turned.at + TABS_WITHIN_MS) turnTo(place, at)
}
