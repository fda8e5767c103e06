import type {} from "./driver.ts"

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

/** What a field held before the user changed it, and what it holds now. */
type Entry = readonly [key: string, before: string, now: string]

interface PageState {
  readonly url: string
  readonly scroll: readonly [x: number, y: number]
  readonly fields: ReadonlyArray<Entry>
}

/** Whether what a field holds may be kept for a later document. Whatever looks like a secret may not. */
const mayKeep = (field: Field): boolean => {
  const NEVER = /^(password|hidden|file|submit|reset|button|image|select-multiple)$/
  const SECRET_USE = /\b(off|cc-[\w-]+|[\w-]+-password|one-time-code)\b/i
  const SECRET_NAME = /pass|pwd|secret|token|otp|cvc|cvv|card.?n|iban|ssn|(^|[^a-z])pin([^a-z]|$)/i
  const CARD_NUMBER = /^\s*(\d[ -]?){13,19}\s*$/
  const use = field.getAttribute("autocomplete") ?? field.form?.getAttribute("autocomplete") ?? ""
  if (NEVER.test(field.type) || SECRET_USE.test(use) || SECRET_NAME.test(`${field.name} ${field.id}`)) return false
  // A switch outside of a form acts at once: setting it again would repeat the deed.
  if (/^(checkbox|radio|range|select-one)$/.test(field.type)) return field.form !== null
  const isMasked = /disc|circle|square/.test(getComputedStyle(field).getPropertyValue("-webkit-text-security"))
  return !isMasked && !CARD_NUMBER.test(field.value)
}

/** Tells where the user is in the page and what is filled in but not sent, and brings both back in a later document. */
export const keepPageState = (): void => {
  if (window !== top) return
  const { listen, unlisten, on, send } = ferrune
  const FIELDS = "input, textarea, select"
  const MAX_FIELDS_TEXT = 200_000
  const AFTER_INPUT_MS = 250
  /** Nothing tells that a script emptied or removed a field, as it does when a message is sent. */
  const CHECK_MS = 2_000
  /** An application draws its fields some time after its document has loaded. */
  const REFILL_TRIES = 40
  const REFILL_PAUSE_MS = 250
  const before = new WeakMap<Field, string>()
  /** A password stays one while it is shown. */
  const refused = new WeakSet<Field>()
  const edited = new Set<Field>()
  let awaited: ReadonlyArray<Entry> = []
  let hasReturned = false
  let told = ""
  let timer: number | undefined
  let isSoon = false

  const here = () => location.href.replace(/#.*/s, "")
  const isField = (target: unknown): target is Field => target instanceof Element && target.matches(FIELDS)
  const isSwitch = (field: Field): field is HTMLInputElement => field.type === "checkbox" || field.type === "radio"
  const read = (field: Field) => (isSwitch(field) ? String(field.checked) : field.value)

  const fieldsByKey = (): ReadonlyMap<string, Field> => {
    const counts = new Map<string, number>()
    const keyed = [...document.querySelectorAll<Field>(FIELDS)].map((field) => {
      const name = `${field.type} ${field.name || field.id} ${isSwitch(field) ? field.value : ""}`
      counts.set(name, (counts.get(name) ?? 0) + 1)
      return [`${name} ${counts.get(name)}`, field] as const
    })
    return new Map(keyed)
  }

  const entries = (): ReadonlyArray<Entry> => {
    for (const field of edited) if (!field.isConnected) edited.delete(field)
    let room = MAX_FIELDS_TEXT
    return [...(edited.size > 0 ? fieldsByKey() : [])].flatMap(([key, field]): Array<Entry> => {
      const [was, now] = [before.get(field) ?? "", read(field)]
      const size = key.length + was.length + now.length
      if (!edited.has(field) || now === was || size > room || !mayKeep(field)) return []
      room -= size
      return [[key, was, now]]
    })
  }

  const report = (hasScrolled = false): void => {
    const fields = [...entries(), ...awaited]
    const state: PageState = { url: here(), scroll: [Math.round(scrollX), Math.round(scrollY)], fields }
    const filled = fields.length > 0 ? JSON.stringify([location.href, fields]) : ""
    if (filled !== told || hasScrolled) send("pageState", JSON.stringify(state), "latest")
    told = filled
    isSoon = false
    clearTimeout(timer)
    if (edited.size > 0) timer = window.setTimeout(report, CHECK_MS)
  }

  const approach = ({ target }: Event): void => {
    if (!isField(target) || edited.has(target)) return
    if (target.type === "password") refused.add(target)
    else before.set(target, read(target))
  }
  const reportSoon = (): void => {
    if (isSoon || edited.size === 0) return
    isSoon = true
    clearTimeout(timer)
    timer = window.setTimeout(report, AFTER_INPUT_MS)
  }
  const edit = (event: Event): void => {
    const { target, isTrusted } = event
    if (!isTrusted) return
    // Further letters go to the same place, and are noticed when their keys come up.
    if (event instanceof InputEvent) watchEdits(unlisten)
    if (!isField(target) || refused.has(target)) return
    edited.add(target)
    reportSoon()
  }
  const watchEdits = (change: typeof listen): void => {
    change(window, "beforeinput", approach)
    change(window, "input", edit)
  }
  watchEdits(listen)
  listen(window, "focusin", (event: Event) => {
    approach(event)
    watchEdits(listen)
  })
  listen(window, "keyup", reportSoon)
  listen(window, "focusout", () => edited.size > 0 && report())
  listen(window, "scrollend", ({ target }: Event) => target === document && report(true))

  const write = (field: Field, value: string): void => {
    // Applications hear of a switch by its click.
    if (isSwitch(field)) field.click()
    else {
      field.value = value
      for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }))
    }
  }

  /** A field that holds something else by now, from the server or the user, is left alone. */
  const refill = (tries: number): void => {
    const fields = fieldsByKey()
    const missing = awaited.filter(([key, was, now]) => {
      const field = fields.get(key)
      if (field === undefined) return true
      if (edited.has(field) || !mayKeep(field) || (read(field) !== was && read(field) !== now)) return false
      before.set(field, was)
      edited.add(field)
      if (read(field) !== now) write(field, now)
      return false
    })
    awaited = tries > 1 ? missing : []
    report()
    if (awaited.length > 0) setTimeout(refill, REFILL_PAUSE_MS, tries - 1)
  }

  on("return", (text) => {
    const { url, scroll, fields }: PageState = JSON.parse(text)
    if (url !== here()) return
    // The user may have read on from the address's anchor.
    const isUnmoved = (scrollX === 0 && scrollY === 0) || (!hasReturned && location.hash !== "")
    if (isUnmoved && scroll.some(Boolean)) scrollTo({ left: scroll[0], top: scroll[1], behavior: "instant" })
    if (hasReturned) return
    hasReturned = true
    awaited = fields
    if (fields.length > 0) refill(REFILL_TRIES)
  })
}
