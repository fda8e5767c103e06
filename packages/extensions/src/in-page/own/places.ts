import { withoutFragment } from "@ferrune/platform/shared/without-fragment.ts"
import type { Call } from "../calls.ts"

declare const navigation: EventTarget

interface NavigateEvent extends Event {
  readonly destination: { readonly url: string }
  readonly hashChange: boolean
  readonly navigationType: string
}

const MOST_STATE = 100_000

/** What JSON can't hold doesn't outlast a step. */
const textOf = (state: unknown): string => {
  try {
    const text = JSON.stringify(state ?? null)
    return text.length > MOST_STATE ? "null" : text
  } catch {
    return "null"
  }
}

/**
 * The pages of all extensions lie in one window with one history, where a step of one would lead others too. So a document adds
 * nothing there: the places that it moves to are its tab's, which has it return to them. `onNew` hears of each.
 */
export const keepPlaces = (call: Call, view: string, onNew: () => void): void => {
  const replaceState = history.replaceState.bind(history)
  let isNew = false
  let isReturning = false
  let last = `${[location.href, textOf(history.state)]}`
  const add = (move: () => void) => {
    isNew = true
    try {
      move()
    } finally {
      isNew = false
    }
  }
  history.pushState = (state, title, url) => add(() => replaceState(state, title, url))
  navigation.addEventListener("navigate", (event) => {
    const { destination, hashChange, navigationType } = event as NavigateEvent
    if (!hashChange || navigationType !== "push" || !event.cancelable) return
    event.preventDefault()
    add(() => location.replace(destination.url))
  })
  navigation.addEventListener("currententrychange", () => {
    const place = [location.href, textOf(history.state)]
    // A document that is written anew only says once more where it is.
    const isSame = !isNew && last === String(place)
    last = String(place)
    if (isReturning || isSame) return
    if (isNew) onNew()
    void call("page.moved", [view, ...place, isNew]).catch(() => {})
  })
  visualViewport?.addEventListener("ferrunestepped", (event) => {
    const { url, state } = JSON.parse((event as CustomEvent<string>).detail) as { url: string; state: string | null }
    const oldURL = location.href
    isReturning = true
    replaceState(JSON.parse(state ?? "null"), "", url)
    isReturning = false
    dispatchEvent(new PopStateEvent("popstate", { state: history.state }))
    const isHashAlone = oldURL !== location.href && withoutFragment(oldURL) === withoutFragment(location.href)
    if (isHashAlone) dispatchEvent(new HashChangeEvent("hashchange", { oldURL, newURL: location.href }))
  })
}
