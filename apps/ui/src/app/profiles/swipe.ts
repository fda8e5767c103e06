/** Swiping between profiles, as pure rules. Offsets and velocities are positive towards the previous profile. */

const SWIPE_RUBBER_BAND = 0.18
/**
 * Speed counts as this many milliseconds of further travel when the target is chosen.
 */
const SWIPE_PROJECTION_MS = 99
/**
 * After a step of 100, one of 98.5 or less is weaker; tiny wavering is not.
 */
const SWIPE_SHRINK_RATIO = 0.985
const SWIPE_SHRINK_EVENTS = 4
/**
 * Least time assumed between two events, so that equal time stamps neither divide by zero nor give
 * a huge velocity.
 */
const SWIPE_MIN_STEP_MS = 8
/**
 * The first event has no earlier one to measure from, so this stands in for the gap.
 */
const FIRST_STEP_MS = 16
const SETTLE_MIN_MS = 200
const SETTLE_MAX_MS = 460
/**
 * Stretches the time that the distance would take at constant speed, to about four and a half
 * times as long.
 */
const SETTLE_PACE = 0.22
const SETTLE_MIN_SPEED = 0.05

/**
 * A horizontal event leads from Idle to Tracking, and a landing during tracking leads to Settling.
 * From either of these, settleSwipe leads back to Idle.
 */
export type SwipeState =
  | { readonly _tag: "Idle" }
  | {
      readonly _tag: "Tracking"
      /**
       * The plain sum of the steps, not held back at the ends; rubberBand does that for display.
       */
      readonly offset: number
      /** Pixels in a millisecond. */
      readonly velocity: number
      readonly lastAt: number
      readonly lastDx: number
      /** How many events in a row were weaker than the one before: the fingers have left the trackpad. */
      readonly shrinking: number
    }
  | { readonly _tag: "Settling" }

export type SwipeOutcome =
  /** The page may have the event. */
  | { readonly _tag: "Ignore" }
  | { readonly _tag: "Swallow" }
  | { readonly _tag: "Follow"; readonly offset: number }
  | { readonly _tag: "Land"; readonly index: number; readonly velocity: number }

export type SwipeGeometry = { readonly index: number; readonly count: number; readonly width: number }
type SwipeEvent = { readonly dx: number; readonly dy: number; readonly at: number }
type Step = readonly [SwipeState, SwipeOutcome]

export const IDLE: SwipeState = { _tag: "Idle" }
const SETTLING: SwipeState = { _tag: "Settling" }
const IGNORE: SwipeOutcome = { _tag: "Ignore" }
const SWALLOW: SwipeOutcome = { _tag: "Swallow" }

/**
 * An offset of 0 counts as towards the previous profile, so callers that care must test for it
 * themselves.
 */
export const neighbourOf = (offset: number, { index, count }: SwipeGeometry): number | undefined => {
  const neighbour = offset < 0 ? index + 1 : index - 1
  return neighbour >= 0 && neighbour < count ? neighbour : undefined
}

const swipeTarget = (offset: number, velocity: number, geometry: SwipeGeometry): number => {
  // With a width of 260, an offset of -80 and a velocity of -0.6 give -139.4, past half the width,
  // so the next profile is taken. At velocity 0 it would stay.
  const projected = offset + velocity * SWIPE_PROJECTION_MS
  const candidate = neighbourOf(projected, geometry)
  return candidate !== undefined && Math.abs(projected) > geometry.width / 2 ? candidate : geometry.index
}

/**
 * A change of direction or a step after 0 isn't shrinking, and starts the count over.
 */
const isShrinking = (dx: number, lastDx: number): boolean =>
  lastDx !== 0 && Math.sign(dx) === Math.sign(lastDx) && Math.abs(dx) <= SWIPE_SHRINK_RATIO * Math.abs(lastDx)

const track = (
  state: Extract<SwipeState, { _tag: "Tracking" }>,
  { dx, at }: SwipeEvent,
  geometry: SwipeGeometry,
): Step => {
  const offset = state.offset - dx
  // Half the old velocity and half the new: from -1, a step of 20 in 16 ms gives -0.5 - 0.625 =
  // -1.125.
  const velocity = 0.5 * state.velocity - (0.5 * dx) / Math.max(SWIPE_MIN_STEP_MS, at - state.lastAt)
  const shrinking = isShrinking(dx, state.lastDx) ? state.shrinking + 1 : 0
  const neighbour = neighbourOf(offset, geometry)
  // A full width lands without waiting for the fingers to leave, but only where a neighbour is.
  if (neighbour !== undefined && Math.abs(offset) >= geometry.width)
    return [SETTLING, { _tag: "Land", index: neighbour, velocity }]
  // This also ends a pull past the last profile: swipeTarget finds no candidate there and answers
  // the current index.
  if (shrinking >= SWIPE_SHRINK_EVENTS)
    return [SETTLING, { _tag: "Land", index: swipeTarget(offset, velocity, geometry), velocity }]
  return [
    { _tag: "Tracking", offset, velocity, lastAt: at, lastDx: dx, shrinking },
    { _tag: "Follow", offset },
  ]
}

export const profileSwipeStep = (state: SwipeState, event: SwipeEvent, geometry: SwipeGeometry): Step => {
  // Tracking comes before the test of direction, so a swipe once begun keeps vertical events too.
  if (state._tag === "Tracking") return track(state, event, geometry)
  const { dx, dy, at } = event
  const horizontal = Math.abs(dx) > Math.abs(dy)
  // The remaining momentum of a landed swipe must not begin another, so Settling lasts until
  // settleSwipe is called. Vertical events still reach the page.
  if (state._tag === "Settling") return [state, horizontal ? SWALLOW : IGNORE]
  if (!horizontal || geometry.count < 2) return [state, IGNORE]
  const offset = -dx
  return [
    { _tag: "Tracking", offset, velocity: offset / FIRST_STEP_MS, lastAt: at, lastDx: dx, shrinking: 0 },
    { _tag: "Follow", offset },
  ]
}

/** What happens once the wheel has been quiet for a while. */
export const settleSwipe = (state: SwipeState, geometry: SwipeGeometry): Step =>
  state._tag === "Tracking"
    ? [IDLE, { _tag: "Land", index: swipeTarget(state.offset, 0, geometry), velocity: 0 }]
    : [IDLE, SWALLOW]

/** How far the track gives way: less and less where no neighbour is. */
export const rubberBand = (offset: number, geometry: SwipeGeometry): number => {
  const { width } = geometry
  // Towards a neighbour the track follows one to one, but at most by one width.
  if (offset === 0 || neighbourOf(offset, geometry) !== undefined) return Math.min(width, Math.max(-width, offset))
  const most = SWIPE_RUBBER_BAND * width
  // Nears the limit without reaching it; an offset as large as the limit moves the track by half
  // of it.
  return (most * offset) / (Math.abs(offset) + most)
}

export const settleDuration = (distance: number, velocity: number): number => {
  const slow = Math.abs(velocity) < SETTLE_MIN_SPEED || Math.abs(distance) < 1
  // Speed shortens the way only if it points to the target. Past this line both signs agree, so
  // the quotient below is positive.
  if (slow || Math.sign(velocity) !== Math.sign(distance)) return SETTLE_MAX_MS
  return Math.round(Math.min(SETTLE_MAX_MS, Math.max(SETTLE_MIN_MS, distance / velocity / SETTLE_PACE)))
}
