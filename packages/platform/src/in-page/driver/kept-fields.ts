export type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement

const FIELDS = "input, textarea, select"
const NEVER = /^(password|hidden|file|submit|reset|button|image|select-multiple)$/
const SECRET_USE = /\b(off|cc-[\w-]+|[\w-]+-password|one-time-code)\b/i
const SECRET_NAME = /pass|pwd|secret|token|otp|cvc|cvv|card.?n|iban|ssn|(^|[^a-z])pin([^a-z]|$)/i
const CARD_NUMBER = /^\s*(\d[ -]?){13,19}\s*$/

/** Whether what a field holds may be kept for a later document. Whatever looks like a secret may not. */
export const mayKeep = (field: Field): boolean => {
  const use = field.getAttribute("autocomplete") ?? field.form?.getAttribute("autocomplete") ?? ""
  if (NEVER.test(field.type) || SECRET_USE.test(use) || SECRET_NAME.test(`${field.name} ${field.id}`)) return false
  // A switch outside of a form acts at once: setting it again would repeat the deed.
  if (/^(checkbox|radio|range|select-one)$/.test(field.type)) return field.form !== null
  const isMasked = /disc|circle|square/.test(getComputedStyle(field).getPropertyValue("-webkit-text-security"))
  return !isMasked && !CARD_NUMBER.test(field.value)
}

export const isField = (target: unknown): target is Field => target instanceof Element && target.matches(FIELDS)

const isSwitch = (field: Field): field is HTMLInputElement => field.type === "checkbox" || field.type === "radio"

export const readField = (field: Field): string => (isSwitch(field) ? String(field.checked) : field.value)

export const writeField = (field: Field, value: string): void => {
  // Applications hear of a switch by its click.
  if (isSwitch(field)) field.click()
  else {
    field.value = value
    for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }))
  }
}

/** By names that the same fields have in a later document. */
export const fieldsByKey = (): ReadonlyMap<string, Field> => {
  const counts = new Map<string, number>()
  const keyed = [...document.querySelectorAll<Field>(FIELDS)].map((field) => {
    const name = `${field.type} ${field.name || field.id} ${isSwitch(field) ? field.value : ""}`
    counts.set(name, (counts.get(name) ?? 0) + 1)
    return [`${name} ${counts.get(name)}`, field] as const
  })
  return new Map(keyed)
}
