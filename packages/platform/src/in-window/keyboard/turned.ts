/** An element of this window, or a frame that isn't ours, by Chromium's name for it. */
type Place = Element | string

const TABS_WITHIN_MS = 1_000

/** Where the user last turned, or where the application led them. A frame that isn't ours has the keyboard by right there alone. */
let turned: { readonly to: Place | undefined; readonly at: number } = { to: undefined, at: 0 }
/** Tab led out of a document, and who gets the keyboard first is where the user turned. */
let tabbed: { readonly from: Place | undefined } | undefined

/** Without a place it is an interface document. False for what a busy document tells too late. */
export const turnTo = (to: Place | undefined, at = Date.now()): boolean => {
  // The clock may have been set back since.
  if (at < turned.at && turned.at <= Date.now()) return false
  turned = { to, at }
  tabbed = undefined
  return true
}

export const turnedTo = (): Place | undefined => turned.to

export const tabOut = (at: number, from?: Place): void => {
  if (turnTo(undefined, at)) tabbed = { from }
}

/** The keyboard came there then. */
export const arriveIn = (place: Place, at: number): void => {
  if (tabbed && tabbed.from !== place && at >= turned.at && at < turned.at + TABS_WITHIN_MS) turnTo(place, at)
}
