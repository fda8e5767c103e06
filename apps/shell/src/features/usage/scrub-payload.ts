/** Attributes that name the machine, its user, or what was asked of a server. */
const DROPPED_KEYS = new Set([
  "host.name",
  "host.id",
  "process.command",
  "process.command_args",
  "process.command_line",
  "process.executable.path",
  "process.executable.name",
  "process.owner",
  "process.pid",
  "process.parent_pid",
  "user.name",
  "enduser.id",
  "url.query",
  "url.path",
  "url.fragment",
  "server.address",
  "client.address",
  "network.peer.address",
  "network.local.address",
])
const DROPPED_PREFIXES = ["http.request.header.", "http.response.header."]
/** Lists what was dropped, so that its absence can be told from a fault. */
const REDACTED_KEYS = "ferrune.redacted.keys"

const isDropped = (key: string) => DROPPED_KEYS.has(key) || DROPPED_PREFIXES.some((prefix) => key.startsWith(prefix))

const keyOf = (item: unknown): string | undefined =>
  typeof item === "object" && item !== null && "key" in item && "value" in item && typeof item.key === "string"
    ? item.key
    : undefined

const scrubList = (items: ReadonlyArray<unknown>, scrubText: (text: string) => string): ReadonlyArray<unknown> => {
  const dropped = new Set<string>()
  const kept = items.filter((item) => {
    const key = keyOf(item)
    if (key === undefined || !isDropped(key)) return true
    dropped.add(key)
    return false
  })
  const scrubbed = kept.map((item) => scrubPayload(item, scrubText))
  if (dropped.size === 0) return scrubbed
  const values = [...dropped].map((stringValue) => ({ stringValue }))
  return [...scrubbed, { key: REDACTED_KEYS, value: { arrayValue: { values } } }]
}

/** A copy of exported logs or traces whose texts are scrubbed. */
export const scrubPayload = (payload: unknown, scrubText: (text: string) => string): unknown => {
  if (typeof payload === "string") return scrubText(payload)
  if (Array.isArray(payload)) return scrubList(payload, scrubText)
  if (typeof payload !== "object" || payload === null) return payload
  return Object.fromEntries(Object.entries(payload).map(([name, value]) => [name, scrubPayload(value, scrubText)]))
}
