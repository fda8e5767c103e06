/*
 * Offers the options of a focused field's list while that field keeps the focus. Trusted events
 * open, narrow, walk through or close the list, its whole state is sent out to be drawn, and a
 * choice can come back through `pick` as a row number. A new run on a fitting field takes over
 * from the one before it.
 */
import type { Suggested } from "../../shared/page-channels.ts"
import type {} from "./driver.ts"
import { focusedElement } from "./focused-element.ts"

const MAX_ROWS = 200
const MAX_TEXT = 200

const rowOf = ({ value, label }: HTMLOptionElement): Suggested["rows"][number] => ({
  value: value.slice(0, MAX_TEXT),
  label: label === value ? "" : label.slice(0, MAX_TEXT),
})

/**
 * An empty field matches every enabled option that has a value, up to the limit; a read-only field
 * gets none.
 */
const fittingOptions = ({ value: text, readOnly, list }: HTMLInputElement): ReadonlyArray<HTMLOptionElement> => {
  const typed = text.toLowerCase()
  const fits = ({ value, label, disabled }: HTMLOptionElement) =>
    value !== "" && !disabled && [value, label].some((text) => text.toLowerCase().includes(typed))
  return readOnly ? [] : [...(list?.options ?? [])].filter(fits).slice(0, MAX_ROWS)
}

/** The list of one field, which the window draws. */
const makeList = (field: HTMLInputElement) => {
  let options: ReadonlyArray<HTMLOptionElement> = []
  let chosen = -1
  let isOpen = false

  const tell = (): void => {
    const { left, top, right, bottom } = field.getBoundingClientRect()
    const suggested: Suggested = { rows: options.map(rowOf), chosen, box: { left, top, right, bottom } }
    // Null takes the list away, also when it is open but nothing fits.
    ferrune.send("suggested", isOpen && options.length > 0 ? suggested : null, "latest")
  }
  const open = (): void => {
    options = fittingOptions(field)
    ;[chosen, isOpen] = [-1, true]
    // Many lists are filled as their user types.
    if (field.list) changes.observe(field.list, { childList: true, subtree: true })
    tell()
  }
  const close = (): void => {
    if (!isOpen) return
    isOpen = false
    changes.disconnect()
    tell()
  }
  const changes = new MutationObserver(open)

  const pick = (row: number): void => {
    const value = options[row]?.value
    if (value === undefined) return
    field.focus({ preventScroll: true })
    // The text would go wherever the page has moved the focus instead.
    if (focusedElement() !== field) return
    field.select()
    // This goes through the browser's editing, so the field sends an input event. That opens the
    // list again, which is why it is closed only afterwards.
    document.execCommand("insertText", false, value)
    close()
    field.dispatchEvent(new Event("change", { bubbles: true }))
  }

  /** Whether the key was the list's. */
  const takeKey = (key: string): boolean => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[key]
    if (!isOpen || options.length === 0) {
      if (step === 1) open()
      return step === 1 && options.length > 0
    }
    if (step) {
      // With 5 options and none chosen, down gives (-1 + 1 + 5) % 5 = 0 and up gives (0 - 1 + 5) %
      // 5 = 4. From 4, down wraps to 0.
      chosen = (Math.max(chosen, step === 1 ? -1 : 0) + step + options.length) % options.length
      tell()
      return true
    }
    const picks = (key === "Enter" || key === "Tab") && chosen !== -1
    if (picks) pick(chosen)
    else if (key === "Enter" || key === "Escape") close()
    // A Tab that picks isn't held back, so the focus still moves on. Enter without a chosen row
    // closes the list and keeps its usual effect.
    return key === "Escape" || (picks && key === "Enter")
  }
  return { open, close, pick, takeKey }
}

/** Offers the list of the field that has the focus, until it loses it. */
const offerSuggestions = (): void => {
  const field = focusedElement()
  if (!(field instanceof HTMLInputElement) || !/^(text|search|url|tel|email|number)$/.test(field.type)) return
  const { open, close, pick, takeKey } = makeList(field)
  // Ends the listeners of an earlier run, which would otherwise answer the same keys as well.
  ferrune.suggestions?.stop.abort()
  const stop = new AbortController()
  ferrune.suggestions = { stop, pick }
  const listen = <E extends Event>(target: EventTarget, type: string, run: (event: E) => void) =>
    target.addEventListener(type, (event) => event.isTrusted && run(event as E), { capture: true, signal: stop.signal })
  listen(window, "keydown", (event: KeyboardEvent) => {
    if (event.isComposing || event.ctrlKey || event.metaKey || event.shiftKey || !takeKey(event.key)) return
    event.preventDefault()
    event.stopImmediatePropagation()
  })
  for (const type of ["input", "click"]) listen(field, type, open)
  // The box was measured when the list was last told, and may no longer fit once the layout
  // changes.
  listen(window, "resize", close)
  listen(window, "scroll", ({ target }) => target === field || close())
  listen(field, "blur", () => {
    close()
    stop.abort()
  })
  // The click that brought the focus may be over by now.
  if (field.matches(":hover") && field.value === "") open()
}

offerSuggestions()
