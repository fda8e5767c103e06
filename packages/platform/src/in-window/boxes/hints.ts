import { register } from "../registry.ts"
import { makeDeafness } from "./deafness.ts"
import { createHint, element } from "./modal.ts"

const STAYS_MS = 5_000
const OFFERED_MS = 10_000

interface Shown {
  readonly hint: HTMLElement
  readonly timer: number
  readonly end?: (isAgreed: boolean) => void
}

let shown: Shown | undefined

const hide = (isAgreed = false): void => {
  const last = shown
  shown = undefined
  clearTimeout(last?.timer)
  last?.hint.remove()
  last?.end?.(isAgreed)
}

/** Says which site has taken something from the user, and how to get it back. */
const show = ({ site, text }: { site: string; text: string }): void => {
  hide()
  const hint = createHint(element("b", {}, site), element("span", {}, text))
  shown = { hint, timer: window.setTimeout(hide, STAYS_MS) }
}

/** Tells whether the user agreed before the offer went away. */
const offer = ({ site, text, label }: { site: string; text: string; label: string }): Promise<boolean> => {
  hide()
  const button = element("button", { textContent: label })
  const hint = createHint(element("b", {}, site), element("span", {}, text), button)
  const deafness = makeDeafness(hint)
  deafness.begin(performance.now())
  button.onclick = (event) => event.isTrusted && !deafness.covers(event) && hide(true)
  return new Promise((end) => {
    shown = { hint, timer: window.setTimeout(hide, OFFERED_MS), end }
  })
}

let kept: HTMLElement | undefined

/** Stays in its corner until there is another text or none. */
const keep = ({ text }: { text: string | null }): void => {
  kept?.remove()
  kept = text === null ? undefined : createHint(element("span", {}, text))
  kept?.classList.add("kept")
}

// What fills the screen later lies above what was there.
addEventListener("fullscreenchange", () => {
  keep({ text: kept?.textContent ?? null })
  shown?.hint.hidePopover()
  shown?.hint.showPopover()
})

export const functions = register({
  "hints.keep": keep,
  "hints.offer": offer,
  "hints.show": show,
  "hints.hide": () => hide(),
})
