import type { History, Tab } from "@ferrune/protocol"

export type Completion = {
  /** What the field would hold. */
  readonly text: string
  readonly url: string
}

type Address = { readonly start: string; readonly host: string; readonly rest: string }
type Candidate = { readonly key: string; url: string; visits: number; lastVisit: number }

const ADDRESS = /^(https?:\/\/(?:www\.)?)([^/?#]+)(.*)$/is
const WITH_SCHEME = /^[a-z][a-z0-9+.-]*:\/\//i

const read = (url: string): Address | undefined => {
  const [, start, host, rest] = ADDRESS.exec(url) ?? []
  return start === undefined || host === undefined || rest === undefined ? undefined : { start, host, rest }
}

const isBetter = (one: Candidate, other: Candidate): boolean =>
  one.visits === other.visits ? one.lastVisit > other.lastVisit : one.visits > other.visits

/** The address that the typed text most likely begins; a host at first, and from its slash on a whole address. */
export const inlineCompletion = (
  history: History,
  tabs: ReadonlyArray<Pick<Tab, "url">>,
  text: string,
): Completion | null => {
  if (text === "" || /\s/.test(text) || WITH_SCHEME.test(text)) return null
  const typed = text.toLowerCase().replace(/^www\./, "")
  const isHost = !typed.includes("/")
  const candidates = new Map<string, Candidate>()

  const gather = (url: string, visits: number, lastVisit: number): void => {
    const address = read(url)
    if (address === undefined) return
    const { start, host, rest } = address
    const key = host.toLowerCase() + (isHost || rest === "/" ? "" : rest)
    if (key.length <= typed.length || !key.toLowerCase().startsWith(typed)) return
    const known = candidates.get(key) ?? { key, url, visits: 0, lastVisit: 0 }
    known.url = isHost ? `${start}${host}/` : url
    known.visits += visits
    known.lastVisit = Math.max(known.lastVisit, lastVisit)
    candidates.set(key, known)
  }

  for (const { url, visits = 1, lastVisit } of history) gather(url, visits, lastVisit)
  for (const { url } of tabs) gather(url, 1, 0)
  let best: Candidate | undefined
  for (const candidate of candidates.values()) if (best === undefined || isBetter(candidate, best)) best = candidate
  return best === undefined ? null : { text: text + best.key.slice(typed.length), url: best.url }
}
