/*
 * Gathers usage events, counts active days and forwards exported logs, each under its own rule of
 * consent. Usage events pass a consent gate that holds them until the user answers, and consent is
 * checked again when a request goes out. The day count needs only an answer, whichever it was, and
 * uses a separate client with a fresh id each time. `remember` writes the whole saved state from
 * the gate and the `active` day, so both must be up to date before it runs.
 */
import { randomUUID } from "node:crypto"
import { arch, platform, release } from "node:os"
import { Clock, Effect, Schedule } from "effect"
import type { SavedTelemetry } from "../../core/storage/saved-settings.ts"
import type { Environment } from "../../process/environment.ts"
import { activeUsage, dayOf } from "./active-day.ts"
import { makeConsentGate } from "./consent.ts"
import { makeEventClient } from "./event-client.ts"
import { scrubPayload } from "./scrub-payload.ts"
import { makeScrubText, type Places } from "./scrub-text.ts"
import type { UsageEvent } from "./usage-event.ts"

interface TelemetryOptions {
  /** Whether this build sends anything at all. */
  readonly reports: boolean
  readonly endpoint: string
  readonly version: string
  readonly runtimes: { readonly shellRuntime?: string | undefined; readonly chromium?: string | undefined }
  readonly places: Places
  readonly load: Effect.Effect<SavedTelemetry>
  readonly save: (saved: SavedTelemetry) => Effect.Effect<unknown>
  readonly holdQuit: (work: Effect.Effect<unknown>) => void
  readonly runFork: (task: Effect.Effect<void>) => unknown
  readonly request?: typeof fetch
}

export const SERVICE = "vesk"
export const INGEST_KEY = "rune"

const NOT_SENT_BY = "/v1/metrics"

/**
 * "0" wins over everything, even in a packaged build; any other value than "1" leaves the choice
 * to `isPackaged`.
 */
export const reportsIn = (environment: Environment, isPackaged: boolean): boolean =>
  environment.VESK_TELEMETRY !== "0" && (isPackaged || environment.VESK_TELEMETRY === "1")

const answered = () => new Response("{}", { status: 200, headers: { "content-type": "application/json" } })

/**
 * Gives undefined for a body that is neither text nor bytes, or isn't JSON; `exportFetch` then
 * sends nothing.
 */
const payloadOf = (body: RequestInit["body"]): unknown => {
  const text = typeof body === "string" ? body : body instanceof Uint8Array ? Buffer.from(body).toString() : ""
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Tells the browser's maker how it is used, as far as the user agreed. */
export const makeTelemetry = Effect.fn("makeTelemetry")(function* (options: TelemetryOptions) {
  const { reports, endpoint, version, save, holdQuit, runFork, request = fetch } = options
  const saved = yield* options.load
  const installId = saved.installId ?? randomUUID()
  const gate = makeConsentGate<() => void>(saved)
  const scrubText = makeScrubText(options.places)
  const clock = yield* Clock.Clock
  let { active } = saved

  const mayShare = () => reports && gate.sharing()
  const client = { endpoint, service: SERVICE, key: INGEST_KEY }
  const events = makeEventClient({
    ...client,
    // Events may sit in the client after passing the gate, so consent is asked for again here. If
    // it was withdrawn meanwhile, the client gets a 200 and nothing goes out.
    request: async (url, init) => (mayShare() ? request(url, init) : answered()),
  })
  /** Counts days under names that nobody can put together. */
  const days = makeEventClient({ ...client, request })

  const remember = Effect.suspend(() => {
    const { asked, enabled } = gate.consent()
    // The running version is stored only once the user has answered. Until then the old one stays,
    // so an install or update that waited in the gate is still noticed at the next start.
    return save({ installId, enabled, asked, version: asked ? version : saved.version, active })
  })

  const countDay = Effect.gen(function* () {
    const today = dayOf(clock.currentTimeMillisUnsafe())
    // A refusal is an answer too, so `asked` is enough here and `enabled` isn't looked at.
    const usage = reports && gate.consent().asked ? activeUsage(active, today) : undefined
    if (usage === undefined) return
    // Set before `remember`, which saves it, and saved before the event is tracked: a stop in
    // between loses a day instead of counting it twice.
    active = today
    yield* remember
    days.track(randomUUID(), usage)
  })

  const offer = (send: () => void) => {
    // The gate returns what may run now. What it keeps back comes out of `gate.decide` later.
    for (const release of gate.offer(send)) release()
  }

  const introduce = () => {
    const { shellRuntime, chromium } = options.runtimes
    // An unknown runtime adds no key at all, rather than one with an undefined value.
    const runtimes = { ...(shellRuntime && { shellRuntime }), ...(chromium && { chromium }) }
    events.identify(
      installId,
      { version, platform: platform(), arch: arch(), os_version: release(), ...runtimes },
      { first_version: version },
    )
    // No saved version means a new install; 1.0.0 saved under a running 2.0.0 means an update;
    // equal versions tell nothing.
    if (saved.version === null) events.track(installId, { name: "app_installed", attributes: { version } })
    else if (saved.version !== version)
      events.track(installId, { name: "app_updated", attributes: { from: saved.version, to: version } })
  }

  // Saves a newly made `installId` before anything is offered, so the next run goes by the same
  // one.
  yield* remember
  if (reports) {
    offer(introduce)
    // Counts at once and then every hour, so a browser left open past midnight gets its new day.
    // `active` keeps the other rounds from counting again.
    yield* Effect.forkScoped(Effect.repeat(countDay, Schedule.spaced("1 hour")))
  }
  for (const { flush } of [events, days]) holdQuit(Effect.promise(flush))

  return {
    reports,
    installId,
    version,
    /** Whether the user was asked, and agreed. */
    enabled: gate.sharing,
    asked: () => gate.consent().asked,
    setEnabled: (next: boolean) => {
      const { asked, enabled } = gate.consent()
      // The first answer goes through even when it equals the stored value, because `asked` still
      // has to change.
      if (asked && enabled === next) return
      const released = gate.decide(next)
      runFork(
        Effect.gen(function* () {
          // The answer is saved before the released events are sent, and the day comes last, as it
          // may be due only now that `asked` is true.
          yield* remember
          for (const send of released) send()
          yield* countDay
        }),
      )
    },
    record: (usage: UsageEvent) => {
      if (reports) offer(() => events.track(installId, usage))
    },
    /** Carries exported logs and traces, scrubbed; answers by itself when nothing may leave. */
    exportFetch: (async (url, init) => {
      const address = url instanceof Request ? url.url : String(url)
      const payload = mayShare() && !address.endsWith(NOT_SENT_BY) ? payloadOf(init?.body) : undefined
      // Covers missing consent, metrics and unreadable bodies alike. The exporter sees a success,
      // so it has no cause to send the same batch again.
      if (payload === undefined) return answered()
      return request(url, { ...init, body: JSON.stringify(scrubPayload(payload, scrubText)) })
    }) satisfies typeof fetch,
  }
})

export type Telemetry = Effect.Success<ReturnType<typeof makeTelemetry>>
