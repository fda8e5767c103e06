import type { History, Tab } from "@ferrune/protocol"

export type Completion = {
  /** What the field would hold. */
  readonly text: string
  readonly url: string
}

/** What an address is completed to: its key, that in lower case, and what it opens. */
type Ending = { readonly key: string; readonly lower: string; readonly url: string }
type Address = { readonly host: Ending; readonly whole: Ending }
type Candidate = { readonly key: string; url: string; visits: number; lastVisit: number }
type Addressed = Pick<Tab, "url">

const ADDRESS = /^(https?:\/\/(?:www\.)?)([^/?#]+)(.*)$/is
const WITH_SCHEME = /^[a-z][a-z0-9+.-]*:\/\//i

const ending = (key: string, url: string): Ending => ({ key, lower: key.toLowerCase(), url })

const read = (url: string): Address | null => {
  const [, start, host, rest] = ADDRESS.exec(url) ?? []
  if (start === undefined || host === undefined || rest === undefined) return null
  const key = host.toLowerCase()
  return { host: ending(key, `${start}${host}/`), whole: ending(key + rest, url) }
}

// Every key asks for all of them.
const addresses = new WeakMap<Addressed, Address | null>()

const addressOf = (entry: Addressed): Address | null => {
  const known = addresses.get(entry)
  if (known !== undefined) return known
  const address = read(entry.url)
  addresses.set(entry, address)
  return address
}

const isBetter = (one: Candidate, other: Candidate): boolean =>
  (one.visits - other.visits || one.lastVisit - other.lastVisit) > 0

/**
 * The address that the typed text most likely begins; a host at first, and from its slash on a whole address.
 * None when the text is such an address itself: who typed it whole means no longer one.
 */
export const inlineCompletion = (history: History, tabs: ReadonlyArray<Addressed>, text: string): Completion | null => {
  if (text === "" || /\s/.test(text) || WITH_SCHEME.test(text)) return null
  const typed = text.toLowerCase().replace(/^www\./, "")
  const isHost = !typed.includes("/")
  const candidates = new Map<string, Candidate>()
  let isWhole = false

  const gather = (entry: Addressed, visits: number, lastVisit: number): void => {
    const address = addressOf(entry)
    if (address === null) return
    const { key, lower, url } = isHost ? address.host : address.whole
    isWhole ||= lower === typed
    if (key.length <= typed.length || !lower.startsWith(typed)) return
    const known = candidates.get(key) ?? { key, url, visits: 0, lastVisit: 0 }
    known.url = url
    known.visits += visits
    known.lastVisit = Math.max(known.lastVisit, lastVisit)
    candidates.set(key, known)
  }

  for (const entry of history) gather(entry, entry.visits ?? 1, entry.lastVisit)
  for (const tab of tabs) gather(tab, 1, 0)
  if (isWhole) return null
  let best: Candidate | undefined
  for (const candidate of candidates.values()) if (best === undefined || isBetter(candidate, best)) best = candidate
  return best === undefined ? null : { text: text + best.key.slice(typed.length), url: best.url }
}
