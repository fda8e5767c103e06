import { mount } from "../../runtime/index.ts"
import type { Sight } from "./model.ts"

const OFF_SCREEN_MARGIN = 0.5

const focusedIn = (list: HTMLElement): string | null =>
  list.contains(document.activeElement)
    ? (document.activeElement?.closest<HTMLElement>("[data-tab]")?.dataset.tab ?? null)
    : null

/** Tells which part of a tab list is in sight or near it; scrolling within that part tells nothing. */
export const TrackOffScreenTabs = mount<{}, Sight>("tabs/TrackOffScreen", (list, _, tell) => {
  let known: Sight | undefined
  let frame = 0

  const measure = () => {
    const { scrollTop, clientHeight } = list
    if (known !== undefined && scrollTop >= known.top && scrollTop + clientHeight <= known.bottom) return
    const margin = clientHeight * OFF_SCREEN_MARGIN
    known = { top: scrollTop - margin, bottom: scrollTop + clientHeight + margin, focused: focusedIn(list) }
    tell(known)
  }
  const request = () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(measure)
  }
  const resized = new ResizeObserver(() => {
    known = undefined
    request()
  })
  // The next key may come before the next frame.
  const focused = () => {
    known = undefined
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
