import { isOwnMachine } from "../../shared/own-machine.ts"

/** What a window's document asks of the windows around it. */
export interface Stance {
  readonly policy: string
  readonly origin: string
  /** Of a new window's blank document, which has its opener's stance. */
  readonly isInitial?: boolean
}

const NONE = "unsafe-none"
const POLICIES = new Set(["same-origin", "same-origin-allow-popups", "noopener-allow-popups"])
const ISOLATING = new Set(["require-corp", "credentialless"])

interface Header {
  readonly name: string
  readonly value: string
}

const TOKEN = String.raw`[a-zA-Z*][\w!#$%&'*+.^\`|~:/-]*`
const VALUE = String.raw`${TOKEN}|"(?:[ !#-[\]-~]|\\["\\])*"|-?(?:\d{1,15}|\d{1,12}\.\d{0,3})|\?[01]|:[\w+/=]*:`
/** A structured field with a single token. Chromium ignores a header with any mistake in it. */
const ITEM = new RegExp(`^(${TOKEN})(?:; *[a-z*][a-z0-9_.*-]*(?:=(?:${VALUE}))?)*$`)

/** A header that comes twice counts as one list. */
const tokenOf = (headers: ReadonlyArray<Header>, name: string): string => {
  const values = headers.filter((header) => header.name.toLowerCase() === name).map(({ value }) => value)
  return ITEM.exec(values.join(", "))?.[1] ?? ""
}

export const stanceOf = (url: string, headers: ReadonlyArray<Header> = []): Stance => {
  const { origin = "", protocol, hostname = "" } = URL.parse(url) ?? {}
  const policy = tokenOf(headers, "cross-origin-opener-policy")
  const isHeard = protocol === "https:" || isOwnMachine(hostname)
  if (!isHeard || !POLICIES.has(policy)) return { policy: NONE, origin }
  const isIsolated = policy === "same-origin" && ISOLATING.has(tokenOf(headers, "cross-origin-embedder-policy"))
  return { policy: isIsolated ? `${policy}, isolated` : policy, origin }
}

/** Whether Chromium parts a window from all others when it goes from one document to the next. */
export const parts = (from: Stance, to: Stance): boolean => {
  if (from.isInitial && to.policy === "noopener-allow-popups") return true
  if (from.policy === to.policy && (to.policy === NONE || from.origin === to.origin)) return false
  return !(from.isInitial && from.policy.endsWith("allow-popups") && to.policy === NONE)
}
