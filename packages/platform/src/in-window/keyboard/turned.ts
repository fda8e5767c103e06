/** An element of this window, or a frame that isn't ours, by Chromium's name for it. */
type Place = Element | string

const TABS_WITHIN_MS = 1_000
/** On its way there it may leave once more. Nobody turns elsewhere that fast. */
const SETTLES_WITHIN_MS = 500
/** Longer than that, so that nothing comes back between. */
const RETURNS_WITHIN_MS = 1_000

interface Turn {
  readonly to: Place | undefined
  readonly at: number
  /** Chromium's name for that place, if it isn't ours and the keyboard came there. */
  guest: string | undefined
  /** When the keyboard was led there last. */
  readonly givenAt: number
  /** When the frame last told that it left again. */
  leftAt: number
  /** The keyboard was seen elsewhere in this window since. */
  wasElsewhere: boolean
}

const begin = (to: Place | undefined, at: number): Turn => ({
  to,
  at,
  guest: typeof to === "string" ? to : undefined,
  givenAt: at,
  leftAt: Number.NEGATIVE_INFINITY,
  wasElsewhere: false,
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
  turned = { ...begin(turned.to, turned.at), guest: turned.guest, givenAt: Date.now() }
}

/** The frame to which the user turned has the keyboard. */
export const noteGuest = (guest: string): void => {
  turned.guest ??= guest
}

/** Whether that frame, which has the keyboard since then, may have taken it back. The whole window may also have gone to the back. */
export const hasLeft = (since: number): boolean =>
  turned.wasElsewhere || (since >= turned.leftAt && since < turned.leftAt + RETURNS_WITHIN_MS)

/** `isThere` says whether a frame that isn't ours still counts as what has it. */
export const noteLeaving = (guest: string, isThere: () => boolean): void => {
  const left = turned
  if (left.guest !== guest || Date.now() < left.givenAt + SETTLES_WITHIN_MS) return
  left.leftAt = Date.now()
  setTimeout(() => {
    left.wasElsewhere ||= !isThere()
  }, SETTLES_WITHIN_MS)
}

export const tabOut = (at: number, from?: Place): void => {
  if (turnTo(undefined, at)) tabbed = { from }
}

/** The keyboard came there then. */
export const arriveIn = (place: Place, at: number): void => {
  if (tabbed && tabbed.from !== place && at >= turned.at && at < turned.at + TABS_WITHIN_MS) turnTo(place, at)
}
