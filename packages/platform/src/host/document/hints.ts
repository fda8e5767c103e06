import { createHint, element } from "./modal.ts"
import { register } from "./registry.ts"

const STAYS_MS = 5_000

let shown: { readonly hint: HTMLElement; readonly timer: number } | undefined

const hide = (): void => {
  clearTimeout(shown?.timer)
  shown?.hint.remove()
  shown = undefined
}

/** Says which site has taken something from the user, and how to get it back. */
const show = ({ site, text }: { site: string; text: string }): void => {
  hide()
  const hint = createHint(element("b", {}, site), element("span", {}, text))
  shown = { hint, timer: window.setTimeout(hide, STAYS_MS) }
}

register({ "hints.show": show, "hints.hide": hide })
