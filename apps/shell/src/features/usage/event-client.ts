/*
 * Collects usage events and posts them as JSON in batches. `track` and `identify` queue an entry
 * through `add`, and `flush` sends the queue when it is full, when the delay is over or when
 * called. Batches go out one after another along the promise `sending`.
 */
import type { UsageEvent } from "./usage-event.ts"

type Properties = UsageEvent["attributes"]

type Entry =
  | { readonly type: "track"; readonly user: string; readonly event: string; readonly properties: Properties }
  | { readonly type: "identify"; readonly user: string; readonly set: Properties; readonly setOnce: Properties }

/**
 * Stamped when queued, so waiting doesn't shift an event's time.
 */
type Stamped = Entry & { readonly time: string }

interface EventClientOptions {
  readonly endpoint: string
  readonly service: string
  readonly key: string
  readonly request: typeof fetch
}

const ROUTE = "/v1/events"
const BATCH_DELAY_MS = 1000
const MAX_BATCH = 100
const TIMEOUT_MS = 10_000

/** Sends product events in small batches. What can't be sent is lost, and isn't logged. */
export const makeEventClient = ({ endpoint, service, key, request }: EventClientOptions) => {
  let waiting: Array<Stamped> = []
  let timer: NodeJS.Timeout | undefined
  let sending = Promise.resolve()

  // A failed request is swallowed, because a rejected `sending` would keep later batches from
  // being posted.
  const post = async (events: ReadonlyArray<Stamped>) => {
    await request(endpoint + ROUTE, {
      method: "POST",
      headers: { "content-type": "application/json", "x-ingest-key": key },
      body: JSON.stringify({ service, events }),
      signal: AbortSignal.timeout(TIMEOUT_MS),
    }).catch(() => {})
  }

  const flush = (): Promise<void> => {
    clearTimeout(timer)
    timer = undefined
    // The queue is emptied first, so entries added meanwhile wait for the next batch.
    const events = waiting
    waiting = []
    if (events.length > 0) sending = sending.then(() => post(events))
    return sending
  }

  const add = (entry: Entry) => {
    waiting.push({ ...entry, time: new Date().toISOString() })
    if (waiting.length >= MAX_BATCH) void flush()
    else timer ??= setTimeout(flush, BATCH_DELAY_MS).unref()
  }

  return {
    track: (user: string, { name, attributes }: UsageEvent) =>
      add({ type: "track", user, event: name, properties: attributes }),
    identify: (user: string, set: Properties, setOnce: Properties) => add({ type: "identify", user, set, setOnce }),
    flush,
  }
}
