import type { ComponentChildren } from "preact"
import { mount, WithMounts } from "../runtime/index.ts"

const FOCUSABLE = "button:enabled, input:enabled, textarea:enabled, select:enabled, a[href], [tabindex]"

const reachable = (element: HTMLElement): ReadonlyArray<HTMLElement> =>
  [...element.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(({ tabIndex }) => tabIndex >= 0)

/** Keeps the Tab key inside the element, round its ends, and takes the focus unless something inside has it. */
export const HoldFocus = mount("kit/HoldFocus", (element, _: {}) => {
  const step = (event: KeyboardEvent) => {
    if (event.key !== "Tab" || event.ctrlKey) return
    const stops = reachable(element)
    const [from, to] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]]
    const focused = document.activeElement
    if (to === undefined || (focused !== from && focused !== element && element.contains(focused))) return
    event.preventDefault()
    to.focus()
  }
  element.addEventListener("keydown", step)
  if (!element.contains(document.activeElement)) element.focus({ preventScroll: true })
  return { end: () => element.removeEventListener("keydown", step) }
})

type DialogProps = {
  readonly label: string
  /** While it leaves, a dialog is seen but can't be used. */
  readonly leaving: boolean
  readonly class: string
  /** Of its label, where that isn't the document's. */
  readonly lang?: string
  readonly children: ComponentChildren
}

/** A sheet above the pages that has to be dealt with first. */
export const Dialog = ({ label, leaving, class: own, lang, children }: DialogProps) => (
  <WithMounts mounts={leaving ? [] : [HoldFocus({})]}>
    <div
      class={`float ${own}`}
      role="dialog"
      aria-modal="true"
      aria-label={label}
      lang={lang}
      tabIndex={-1}
      inert={leaving}
    >
      {children}
    </div>
  </WithMounts>
)
