import { mount } from "@ferrune/interface/runtime"
import type { Sight } from "./model.ts"

const OFF_SCREEN_MARGIN = 0.5
/** Scrolling doesn't wait for the document, so even a low list has its rows well before they come into sight. */
const LEAST_MARGIN_PX = 480
/** A few new rows fit into one frame; half a list of them doesn't. */
const STEP_PX = 100
/** A list that is flung has rows drawn as far ahead as this many of its last steps, within reason. */
const STEPS_AHEAD = 3
const MOST_AHEAD_PX = 1000

const ahead = (step: number): number => Math.min(Math.max(0, step - STEP_PX) * STEPS_AHEAD, MOST_AHEAD_PX)

const focusedIn = (list: HTMLElement): string | null =>
  list.contains(document.activeElement)
    ? (document.activeElement?.closest<HTMLElement>("[data-tab]")?.dataset.tab ?? null)
    : null

/** Tells which part of a tab list is in sight or near it. */
export const TrackOffScreenTabs = mount<{}, Sight>("tabs/TrackOffScreen", (list, _, tell) => {
  let measuredAt: number | undefined
  let frame = 0

  const measure = () => {
    const { scrollTop, clientHeight } = list
    const step = scrollTop - (measuredAt ?? scrollTop)
    if (measuredAt !== undefined && Math.abs(step) < STEP_PX) return
    measuredAt = scrollTop
    const margin = Math.max(clientHeight * OFF_SCREEN_MARGIN, LEAST_MARGIN_PX)
    tell({
      top: scrollTop - margin - ahead(-step),
      bottom: scrollTop + clientHeight + margin + ahead(step),
      focused: focusedIn(list),
    })
  }
  const request = () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(measure)
  }
  const resized = new ResizeObserver(() => {
    measuredAt = undefined
    request()
  })
  // The next key may come before the next frame.
  const focused = () => {
    measuredAt = undefined
    measure()
  }

  resized.observe(list)
  list.addEventListener("scroll", request, { passive: true })
  list.addEventListener("focusin", focused)
  return {
    end: () => {
      cancelAnimationFrame(frame)
      resized.disconnect()
      list.removeEventListener("scroll", request)
      list.removeEventListener("focusin", focused)
    },
  }
})
