/*
 * Checks the opening scene without drawing it. Most of it plays messages through `update` and
 * compares the phases and commands, so the waits are messages too and no real time passes. The
 * rest takes the helpers by themselves: how the colour spreads, how the canvas is sized, and when
 * a window's pictures count as steady.
 */
import { describe, expect, test } from "vitest"
import { someState } from "../../../../../packages/protocol/src/testing.ts"
import { sendCloseOverlay, sendFinishedOverlayExit } from "../../bridge/index.ts"
import { bloomAt } from "./paper/bloom.ts"
import { introEase } from "./paper/ease.ts"
import { pixelRatio } from "./paper/intro-paper.ts"
import { makeSteadiness } from "./settled-window.ts"
import { type IntroPhase, initial, type Message, update } from "./update.ts"

const shown = (onboarding: boolean): Message => ({
  _tag: "ChangedBrowserState",
  state: someState({ overlay: { _tag: "Intro", onboarding } }),
})
const hidden: Message = { _tag: "ChangedBrowserState", state: someState() }
/**
 * Leaves out the one message that carries a state, as a tag alone wouldn't make it whole.
 */
const said = (_tag: Exclude<Message["_tag"], "ChangedBrowserState">): Message => ({ _tag })

/** The phases that the messages lead through, and the names of all that was run. */
const play = (...messages: ReadonlyArray<Message>) => {
  // The model is carried from message to message, and one phase is noted for each, so `phases`
  // lines up with the arguments. `update` may return a model alone, hence the default for the
  // commands.
  let model = initial
  const phases: Array<IntroPhase> = []
  const ran = messages.flatMap((message) => {
    const [next, commands = []] = update(model, message)
    model = next
    phases.push(next.phase)
    return commands
  })
  return { phases, ran, names: ran.map(({ name }) => name) }
}

describe("the scene", () => {
  test("of a first start waits for the window, leads through the steps, and opens onto the browser", () => {
    // The end of the return wait doesn't open the scene by itself: the phase stays "Returning"
    // until a state without the overlay arrives. The exit is reported last, once the opening is
    // over.
    const { phases, ran } = play(
      shown(true),
      said("CompletedWaitForWindow"),
      said("CompletedWaitForFirstBeat"),
      said("CompletedWaitForBuild"),
      said("FinishedOnboarding"),
      said("CompletedWaitForReturn"),
      hidden,
      said("CompletedWaitForOpening"),
    )
    expect(phases).toEqual([
      "Covering",
      "Building",
      "Building",
      "Onboarding",
      "Returning",
      "Returning",
      "Opening",
      "Idle",
    ])
    expect(ran).toContainEqual(sendCloseOverlay)
    expect(ran.at(-1)).toEqual(sendFinishedOverlayExit)
  })

  test("asked for again begins at once, and a key ends it with its sound", () => {
    // The first `hidden` brings the scene to "Idle", which makes the next showing a repeat that
    // skips "Covering". The skip leaves the phase at "Building"; it turns to "Opening" when the
    // overlay has gone.
    const { phases, names } = play(hidden, shown(false), said("RequestedSkip"), hidden)
    expect(phases).toEqual(["Idle", "Building", "Building", "Opening"])
    expect(names).toContain("intro/FadeIntroSound")
  })

  test("hears nothing of a wait that it has overtaken, and no key but while it builds up", () => {
    const skipped = [shown(true), said("CompletedWaitForWindow"), said("RequestedSkip")]
    const { phases, names } = play(
      ...skipped,
      said("CompletedWaitForBuild"),
      said("CompletedWaitForFirstBeat"),
      said("RequestedSkip"),
    )
    // The slice starts at the skip itself, which goes straight to the steps. The two late waits
    // and the second skip then change nothing, and the sound that was never started stays silent.
    expect(phases.slice(2)).toEqual(["Onboarding", "Onboarding", "Onboarding", "Onboarding"])
    expect(names).not.toContain("intro/PlayIntroSound")
  })
})

// At 1.5 seconds the bloom beat of 1.57 hasn't come, so the amount is still 0. With less motion
// the scale stays 1 and only the amount changes.
test.each([
  ["Hidden", 9, false, { amount: 0, scale: 1, moving: false }],
  ["Blooming", 1.5, false, { amount: 0, scale: 0.35, moving: true }],
  ["Blooming", 4, false, { amount: 1, scale: 1, moving: false }],
  ["Blooming", 0.2, true, { amount: 0, scale: 1, moving: true }],
  ["Blooming", 0.8, true, { amount: 1, scale: 1, moving: false }],
  ["Full", 0, false, { amount: 1, scale: 1, moving: false }],
] as const)("%s paper after %d seconds (less motion: %s)", (bloom, seconds, still, frame) => {
  expect(bloomAt(bloom, seconds, still)).toEqual(frame)
})

test("colour comes fast and settles slowly, on a canvas of a size that there is", () => {
  const steps = [0.1, 0.3, 0.5, 0.9].map(introEase)
  // Being equal to its sorted copy shows that the easing never falls between these samples.
  expect(steps).toEqual(steps.toSorted())
  expect(steps[1]).toBeGreaterThan(0.6)
  // 10,000 times 0.8192 is 8,192, so the ratio of 2 is lowered until the long side fits that many
  // pixels.
  expect(pixelRatio(2, 10_000, 800)).toBeCloseTo(0.8192)
})

test("a window has settled after six even pictures in a row, by its own display's pace", () => {
  const settledAfter = (gaps: ReadonlyArray<number>) => {
    const isSteady = makeSteadiness()
    let time = 0
    isSteady(0)
    return gaps.findIndex((gap) => {
      time += gap
      return isSteady(time)
    })
  }
  // The gap of 90 breaks the first run, and six even gaps from index 3 end at 8. Gaps around 40
  // are just as even, so six of them end at 5. Alternating gaps never settle, which `findIndex`
  // gives as -1.
  expect(settledAfter([16, 16, 90, 16, 16, 16, 16, 16, 16])).toBe(8)
  expect(settledAfter([40, 42, 41, 40, 41, 43])).toBe(5)
  expect(settledAfter([16, 30, 16, 30, 16, 30, 16, 30])).toBe(-1)
})
