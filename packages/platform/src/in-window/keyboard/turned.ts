/** An element of this window, or a frame that isn't ours, by Chromium's name for it. */
type Place = Element | string

const TABS_WITHIN_MS = 1_000
/** A busy document hears late that it has the keyboard. */
const ARRIVES_WITHIN_MS = 1_000
/** On its way there it may leave once more. Nobody turns elsewhere that fast. */
const SETTLES_WITHIN_MS = 500

interface Turn {
  readonly to: Place | undefined
  readonly at: number
  /** Chromium's name for that place, if it isn't ours and the keyboard came there. */
  guest: string | undefined
  /** When the keyboard was led there last. */
  readonly givenAt: number
  /** It has gone elsewhere since, be it for a moment. */
  hasLeft: boolean
  hasReturned?: boolean
}

const begin = (to: Place | undefined, at: number): Turn => ({
  to,
  at,
  guest: typeof to === "string" ? to : undefined,
  givenAt: at,
  hasLeft: false,
})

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
  turned = { ...turned, givenAt: Date.now(), hasLeft: false }
}

/** Whether it comes to that frame because it was led there, as far as is known yet. */
export const isExpected = (guest: string, since: number): boolean => {
  turned.guest ??= guest
  if (turned.guest === guest && turned.hasLeft) turned.hasReturned = true
  return turned.guest === guest && since <= turned.givenAt + ARRIVES_WITHIN_MS && !turned.hasLeft
}

/** `isThere` says whether the frame still counts as what has it: then the whole window has gone to the back. */
export const noteLeaving = (guest: string, isThere: () => boolean): void => {
  const left = turned
  if (left.guest !== guest || Date.now() < left.givenAt + SETTLES_WITHIN_MS) return
  left.hasLeft = true
  setTimeout(() => {
    if (!left.hasReturned && isThere()) left.hasLeft = false
  }, SETTLES_WITHIN_MS)
}

export const hasLeft = (): boolean => turned.hasLeft

export const tabOut = (at: number, from?: Place): void => {
  if (turnTo(undefined, at)) tabbed = { from }
}

/** The keyboard came there then. */
export const arriveIn = (place: Place, at: number): void => {
  if (tabbed && tabbed.from !== place && at >= turned.at && at < turned.at + TABS_WITHIN_MS) turnTo(place, at)
}
