import { mount } from "../../runtime/index.ts"

const OFF_SCREEN_MARGIN = 0.5

type Arguments = { readonly arrangement: string; readonly profile: string }
type Range = { readonly top: number; readonly bottom: number }

/** The first element for which the test holds, in a list where it holds for all that follow. */
const firstIndex = (elements: ReadonlyArray<Element>, holds: (rect: DOMRect) => boolean): number => {
  let low = 0
  let high = elements.length
  while (low < high) {
    const middle = (low + high) >> 1
    const element = elements[middle]
    if (element !== undefined && holds(element.getBoundingClientRect())) high = middle
    else low = middle + 1
  }
  return low
}

/** The tabs whose rows lie outside the range, which counts from the top of the list's visible part. */
const outside = (list: HTMLElement, { top, bottom }: Range): ReadonlyArray<string> => {
  const origin = list.getBoundingClientRect().top
  // Rows in a folded folder have no place of their own.
  const rows = [...list.querySelectorAll<HTMLElement>("[data-tab]:not(.folder-body[inert] *)")]
  const first = firstIndex(rows, (rect) => rect.bottom - origin >= top)
  const end = Math.max(
    first,
    firstIndex(rows, (rect) => rect.top - origin > bottom),
  )
  return [...rows.slice(0, first), ...rows.slice(end)].flatMap(({ dataset }) => dataset.tab ?? [])
}

class OffScreenTabs {
  readonly #track: HTMLElement
  readonly #tell: (offScreen: ReadonlyArray<string>) => void
  readonly #resized = new ResizeObserver(() => this.request(true))
  /** The scrolled distance that the last measure answers for. */
  #window: Range | undefined
  #reported = ""
  #frame = 0

  constructor(track: HTMLElement, tell: (offScreen: ReadonlyArray<string>) => void) {
    this.#track = track
    this.#tell = tell
    track.addEventListener("scroll", this.#scrolled, { capture: true, passive: true })
    this.#resized.observe(track)
    this.request(true)
  }

  request(forced: boolean): void {
    if (forced) this.#window = undefined
    cancelAnimationFrame(this.#frame)
    this.#frame = requestAnimationFrame(() => this.#measure())
  }

  end(): void {
    cancelAnimationFrame(this.#frame)
    this.#resized.disconnect()
    this.#track.removeEventListener("scroll", this.#scrolled, { capture: true })
  }

  readonly #scrolled = (): void => this.request(false)

  #measure(): void {
    const list = this.#track.querySelector<HTMLElement>(".profile-pane.active .tab-list")
    if (list === null) return
    const { scrollTop, clientHeight } = list
    const known = this.#window
    if (known !== undefined && scrollTop >= known.top && scrollTop + clientHeight <= known.bottom) return
    const margin = clientHeight * OFF_SCREEN_MARGIN
    this.#window = { top: scrollTop - margin, bottom: scrollTop + clientHeight + margin }
    const offScreen = outside(list, { top: -margin, bottom: clientHeight + margin })
    const report = offScreen.join(" ")
    if (report === this.#reported) return
    this.#reported = report
    this.#tell(offScreen)
  }
}

/** Tells which rows are far from the visible part of the list. */
export const TrackOffScreenTabs = mount<Arguments, ReadonlyArray<string>>("tabs/TrackOffScreen", (track, _, tell) => {
  const tabs = new OffScreenTabs(track, tell)
  return { follow: () => tabs.request(true), end: () => tabs.end() }
})
