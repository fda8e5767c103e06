/*
 * Checks the swipe rules with plain numbers, without a document or timers. The swipe helper feeds
 * a row of wheel steps through profileSwipeStep, and single tests then add one more event or let
 * the wheel rest with settleSwipe.
 */
import { describe, expect, test } from "vitest"
import {
  IDLE,
  profileSwipeStep,
  rubberBand,
  type SwipeOutcome,
  type SwipeState,
  settleDuration,
  settleSwipe,
} from "./swipe.ts"

/**
 * The middle of three profiles has a neighbour on both sides. Half the width is 130, the mark a
 * landing has to pass.
 */
const geometry = { index: 1, count: 3, width: 260 }

/** Swipes with events 16 ms apart; answers the last state and outcome. */
const swipe = (dxs: ReadonlyArray<number>, over = geometry, dy = 0): readonly [SwipeState, SwipeOutcome] => {
  let step: readonly [SwipeState, SwipeOutcome] = [IDLE, { _tag: "Ignore" }]
  for (const [at, dx] of dxs.entries()) step = profileSwipeStep(step[0], { dx, dy, at: at * 16 }, over)
  return step
}

test("a vertical wheel scrolls the list, and one profile has no neighbour", () => {
  expect(swipe([3], geometry, 10)).toEqual([IDLE, { _tag: "Ignore" }])
  expect(swipe([30], { ...geometry, index: 0, count: 1 })).toEqual([IDLE, { _tag: "Ignore" }])
})

test("the track follows the fingers, also when they go astray", () => {
  // The offset is -40 here and the next step makes it -45, although its dy is larger: direction
  // counts only for the first event.
  const [state] = swipe([20, 20])
  expect(profileSwipeStep(state, { dx: 5, dy: 40, at: 32 }, geometry)[1]).toEqual({ _tag: "Follow", offset: -45 })
})

test("a full width lands at once, and what follows is swallowed until the wheel rests", () => {
  // Three times 90 is 270, so the third event passes the width of 260.
  const [state, outcome] = swipe([90, 90, 90])
  expect(outcome).toMatchObject({ _tag: "Land", index: 2 })
  expect(profileSwipeStep(state, { dx: 60, dy: 0, at: 64 }, geometry)).toEqual([state, { _tag: "Swallow" }])
  expect(settleSwipe(state, geometry)).toEqual([IDLE, { _tag: "Swallow" }])
})

describe("once the fingers leave", () => {
  // Five steps, each weaker than the last, make the four shrinking events in a row that count as
  // lifted fingers.
  const leaving = (from: number) => [1, 0.9, 0.8, 0.7, 0.6].map((part) => Math.round(from * part))

  test("a quick swipe lands on the neighbour before half the width", () => {
    // The steps 25, 23, 20, 18, 15 add up to -101, and a velocity of about -1.09 projects that to
    // about -209, past half the width.
    expect(swipe(leaving(25))[1]).toMatchObject({ _tag: "Land", index: 2 })
    expect(swipe(leaving(-25))[1]).toMatchObject({ _tag: "Land", index: 0 })
  })

  test("a slow one falls back", () => {
    // Here the offset is -40 and the projection about -83, which falls short of 130.
    expect(swipe(leaving(10))[1]).toMatchObject({ _tag: "Land", index: 1 })
    // An offset of -104 without any speed falls short as well.
    expect(settleSwipe(swipe([52, 52])[0], geometry)[1]).toEqual({ _tag: "Land", index: 1, velocity: 0 })
  })

  test("nothing lands where no profile is", () => {
    // The offset is far over a width, but no profile follows the last one, and equal steps don't
    // count as shrinking.
    expect(swipe([200, 200, 200], { ...geometry, index: 2 })[1]).toMatchObject({ _tag: "Follow" })
  })
})

test("past the last profile the track gives way less and less", () => {
  const atEnd = { ...geometry, index: 2 }
  expect(rubberBand(-100, geometry)).toBe(-100)
  // The limit is 0.18 * 260 = 46.8, and 46.8 * 100 / 146.8 is about 31.88.
  expect(rubberBand(-100, atEnd)).toBeCloseTo(-31.88, 1)
  expect(rubberBand(-10_000, atEnd)).toBeGreaterThan(-0.18 * atEnd.width)
})

test("speed towards the place shortens the way there, the same on both sides", () => {
  expect(settleDuration(-150, -2)).toBe(settleDuration(150, 2))
  // 150 / 2 / 0.22 is about 341; moving away or standing still takes the longest time, and 20 / 5
  // / 0.22 is raised to the shortest.
  expect([settleDuration(150, 2), settleDuration(150, -2), settleDuration(20, 5), settleDuration(150, 0)]).toEqual([
    341, 460, 200, 460,
  ])
})
