/*
 * Turns wheel events over the viewport into movement of the profile track and the backdrops behind
 * it. The pure rules in swipe.ts decide each step, and ProfileSwipe keeps their state and carries
 * out the outcome: Follow drags the track, Land lets it settle. The wheel handler, the quiet timer
 * and follow all work on the same state, displacement and profile list. A landing changes the
 * index here first and then reports the id, so the state that comes back later finds the track
 * already on its way.
 */
import { mount } from "@ferrune/interface/runtime"
import type { ProfileId } from "@ferrune/protocol"
import { BackdropLayers, SETTLE_EASING } from "./backdrop-layers.ts"
import {
  IDLE,
  neighbourOf,
  profileSwipeStep,
  rubberBand,
  type SwipeGeometry,
  type SwipeOutcome,
  settleDuration,
  settleSwipe,
} from "./swipe.ts"

/**
 * A wheel has no event for its end, so this much silence after the last handled event counts as
 * one.
 */
const SWIPE_QUIET_MS = 90

type Profiles = {
  /** Every profile's id in order, parted by spaces, so that an equal list is an equal argument. */
  readonly ids: string
  readonly index: number
}

const prefersReducedMotion = (): boolean => matchMedia("(prefers-reduced-motion: reduce)").matches

/**
 * The layers are looked up anew on each call, so backdrops added or removed later are found.
 * Outside an .app element the list is empty.
 */
const layersBehind = (viewport: HTMLElement) => () => [
  ...(viewport.closest(".app")?.querySelectorAll<HTMLElement>(".backdrops > .backdrop") ?? []),
]

class ProfileSwipe {
  readonly #viewport: HTMLElement
  readonly #track: HTMLElement
  readonly #layers: BackdropLayers
  readonly #swiped: (id: ProfileId) => void
  #profiles: Profiles
  #state = IDLE
  /** How far the track stands from its place. */
  #displacement = 0
  #quiet: ReturnType<typeof setTimeout> | undefined

  /**
   * The place is set once without a transition, and that reads the track and the profiles, so both
   * are assigned before it. The listener must not be passive, or preventDefault would have no
   * effect.
   */
  constructor(viewport: HTMLElement, track: HTMLElement, profiles: Profiles, swiped: (id: ProfileId) => void) {
    this.#viewport = viewport
    this.#track = track
    this.#layers = new BackdropLayers(layersBehind(viewport))
    this.#profiles = profiles
    this.#swiped = swiped
    this.#place(0)
    this.#layers.show(profiles.index)
    viewport.addEventListener("wheel", this.#wheeled, { passive: false })
  }

  /**
   * The new list is kept even during a swipe, but the track isn't moved under the fingers; the
   * landing will settle it. After a landing the same index comes back, which differs from nothing
   * and so starts no second movement.
   */
  follow(profiles: Profiles): void {
    const before = this.#profiles
    this.#profiles = profiles
    if (this.#state._tag === "Tracking") return
    if (profiles.index !== before.index) this.#settle(before.index, 0)
    else if (profiles.ids !== before.ids) this.#layers.show(profiles.index)
  }

  /**
   * A timer still running would otherwise settle a track whose layers have ended.
   */
  end(): void {
    clearTimeout(this.#quiet)
    this.#layers.end()
    this.#viewport.removeEventListener("wheel", this.#wheeled)
  }

  /**
   * With no profiles the list still counts one entry, which is below the two that a swipe needs.
   */
  get #ids(): ReadonlyArray<string> {
    return this.#profiles.ids.split(" ")
  }

  get #geometry(): SwipeGeometry {
    return { index: this.#profiles.index, count: this.#ids.length, width: this.#viewport.clientWidth }
  }

  /**
   * An arrow field keeps this bound and gives adding and removing the listener the same function.
   */
  readonly #wheeled = (event: WheelEvent): void => {
    const moved = { dx: event.deltaX, dy: event.deltaY, at: event.timeStamp }
    const [state, outcome] = profileSwipeStep(this.#state, moved, this.#geometry)
    // Returning before preventDefault leaves vertical scrolling to the page, and such events don't
    // put off the quiet timer.
    if (outcome._tag === "Ignore") return
    event.preventDefault()
    this.#state = state
    this.#act(outcome)
    clearTimeout(this.#quiet)
    // State and geometry are read when the timer fires. After a landing this step merely returns
    // the state to Idle.
    this.#quiet = setTimeout(() => {
      const [settled, outcome] = settleSwipe(this.#state, this.#geometry)
      this.#state = settled
      this.#act(outcome)
    }, SWIPE_QUIET_MS)
  }

  #act(outcome: SwipeOutcome): void {
    if (outcome._tag === "Follow") this.#drag(outcome.offset)
    if (outcome._tag === "Land") this.#land(outcome.index, outcome.velocity)
  }

  #drag(offset: number): void {
    const geometry = this.#geometry
    const { index, width } = geometry
    this.#displacement = rubberBand(offset, geometry)
    this.#place(0)
    const neighbour = neighbourOf(offset, geometry)
    // In a width of 260, a displacement of 65 shows the neighbour's backdrop at a quarter of its
    // strength.
    const opacity = Math.min(1, Math.abs(this.#displacement) / width)
    this.#layers.show(index, neighbour === undefined ? undefined : { index: neighbour, opacity, millis: 0 })
  }

  #land(target: number, velocity: number): void {
    const { index } = this.#profiles
    const id = this.#ids[target]
    if (target !== index && id !== undefined) {
      // The index changes before the id is reported, while the old one is kept in a local for
      // #settle to start from.
      this.#profiles = { ...this.#profiles, index: target }
      // The ids came from profiles.
      this.#swiped(id as ProfileId)
    }
    this.#settle(index, velocity)
  }

  /** Moves the track to its place, and the window's colours with it. */
  #settle(from: number, velocity: number): void {
    const { index, width } = this.#geometry
    const displacement = this.#displacement
    // What is left to travel: from 1 to 2 in a width of 260 with a displacement of -100 gives (1 -
    // 2) * 260 + 100 = -160.
    const distance = (from - index) * width - displacement
    const millis = prefersReducedMotion() ? 0 : settleDuration(distance, velocity)
    // Cleared before placing, so that the transition ends exactly on the profile. The local copy
    // still tells which neighbour has to fade out.
    this.#displacement = 0
    this.#place(millis)
    if (index !== from) this.#layers.crossFade(from, index, millis)
    else {
      const neighbour = neighbourOf(displacement, this.#geometry)
      this.#layers.show(index, neighbour === undefined ? undefined : { index: neighbour, opacity: 0, millis })
    }
  }

  #place(millis: number): void {
    const { style } = this.#track
    style.transition = millis > 0 ? `translate ${millis}ms ${SETTLE_EASING}` : "none"
    // Percentages are of the track's own box: index 2 with a displacement of -45 gives -200% -
    // 45px.
    style.translate = `calc(${-100 * this.#profiles.index}% + ${this.#displacement}px)`
  }
}

/** Lets a horizontal swipe drag the profiles side by side, and shows the one that the state names. */
export const SwipeProfiles = mount<Profiles, ProfileId>("profiles/Swipe", (viewport, profiles, swiped) => {
  const track = viewport.firstElementChild
  if (!(track instanceof HTMLElement)) return { end: () => {} }
  const swipe = new ProfileSwipe(viewport, track, profiles, swiped)
  return { follow: (next) => swipe.follow(next), end: () => swipe.end() }
})
