/*
 * Runs the update checks of one copy and holds their state. A check goes from `check` to `follow`,
 * which picks the feed, looks for a newer build and downloads it. Each step is reported to
 * `apply`, the one place where the state changes and listeners are told. `restart` then hands the
 * downloaded file to `install`.
 */
import type { UpdateState } from "@ferrune/protocol"
import { Effect, Schedule, Schema } from "effect"
import { makeTimer } from "../../process/timer.ts"
import { downloadRelease, findRelease } from "./release.ts"
import {
  asksForBeta,
  betaFeedOf,
  RELEASES_REPO,
  stepUpdate,
  type UpdateEvent,
  type UpdateFeed,
  versionLabel,
} from "./update-rules.ts"

export interface Updates {
  readonly state: () => UpdateState
  /** Whether later checks follow the betas. */
  readonly setBetaUpdates: (enabled: boolean) => void
  /** A check that the user asked for. */
  readonly check: () => void
  /** Quits and installs, once a build is `Ready`. */
  readonly restart: () => void
  /** Gives a function that removes the listener. */
  readonly onChange: (listener: () => void) => () => void
}

export interface UpdaterOptions {
  readonly version: string
  /** What this copy follows, or why it can't update itself. */
  readonly source: { readonly kind: string; readonly feed: string } | { readonly problem: string }
  /** Where downloads wait for the restart. */
  readonly folder: string
  /**
   * Gets the path of a download whose digest matched the feed.
   */
  readonly install: (path: string) => void
  /**
   * Starts the work of a check in the background. The task has no error type, as `follow` turns
   * failures into a state.
   */
  readonly runFork: (task: Effect.Effect<void>) => unknown
}

const FIRST_CHECK_AFTER = "30 seconds"
/**
 * Counted from the start of the previous check, since `check` returns without waiting for the
 * download.
 */
const CHECK_EVERY = "4 hours"
const UP_TO_DATE_SHOWN = "6 seconds"
const FAILURE_SHOWN = "12 seconds"
const BETA_TIMEOUT_MS = 15_000
const UNREACHABLE = "Vesk could not check for updates. Try again later."

const decodeReleases = Schema.decodeUnknownSync(
  Schema.Array(Schema.Struct({ tag_name: Schema.String, draft: Schema.Boolean, prerelease: Schema.Boolean })),
)

/**
 * The newest release is sought among the five that are listed here, not among all.
 */
const askForBeta = async (feed: string): Promise<UpdateFeed> => {
  const releases = await fetch(`https://api.github.com/repos/${RELEASES_REPO}/releases?per_page=5`, {
    signal: AbortSignal.timeout(BETA_TIMEOUT_MS),
  })
  if (!releases.ok) throw new Error(`The releases could not be listed: ${releases.status}`)
  return betaFeedOf(feed, decodeReleases(await releases.json()))
}

/** What the user reads of a failure: its first line. */
const messageOf = (cause: unknown): string => {
  // An error "RELEASES.json: 404 Not Found" is shown as "Vesk could not update: RELEASES.json: 404
  // Not Found". Without any text the general sentence is used.
  const line = (cause instanceof Error ? cause.message : String(cause)).split("\n", 1)[0]?.trim()
  return line ? `Vesk could not update: ${line}` : "Vesk could not check for updates."
}

/** Keeps the browser up to date: looks for newer builds, downloads and checks them, and installs one when asked to. */
export const makeUpdater = Effect.fn("makeUpdater")(function* (options: UpdaterOptions) {
  const { version, source, folder, install, runFork } = options
  const dismissal = yield* makeTimer
  const listeners = new Set<() => void>()
  let state: UpdateState = { version, status: { _tag: "Idle" }, manual: false }
  let beta = false
  // Path of the finished download, kept outside the state that listeners read.
  let downloaded: string | undefined

  const apply = (event: UpdateEvent) => {
    const next = stepUpdate(state, event)
    // `stepUpdate` gives back the same object when an event changes nothing, and then neither
    // timer nor listeners are touched.
    if (next === state) return
    state = next
    const dismiss = Effect.sync(() => apply({ _tag: "Dismissed" }))
    if (state.status._tag === "UpToDate") dismissal.restart(UP_TO_DATE_SHOWN, dismiss)
    else if (state.status._tag === "Failed") dismissal.restart(FAILURE_SHOWN, dismiss)
    else dismissal.cancel()
    for (const listener of listeners) listener()
  }

  // When the betas can't be listed, an automatic check quietly falls back to the stable feed. One
  // the user asked for fails instead, and `follow` words it as `UNREACHABLE`.
  const targetOf = async (feed: string, manual: boolean): Promise<UpdateFeed> => {
    if (!asksForBeta(feed, beta)) return { url: feed, beta: false }
    return askForBeta(feed).catch((cause) => {
      if (manual) throw cause
      return { url: feed, beta: false }
    })
  }

  const fetchBuild = async (kind: string, target: UpdateFeed) => {
    const release = await findRelease(target.url, kind, version)
    if (release === undefined) return apply({ _tag: "NotAvailable" })
    apply({ _tag: "Available" })
    // Stored before `Downloaded` is applied, so a listener that calls `restart` at once finds the
    // path.
    downloaded = await downloadRelease(target.url, release.file, folder)
    apply({ _tag: "Downloaded", version: versionLabel(release.version, target.beta) })
  }

  // The failure is logged in either case, while `stepUpdate` decides whether the user sees it.
  const follow = (kind: string, feed: string, manual: boolean) =>
    Effect.tryPromise({ try: () => targetOf(feed, manual), catch: () => UNREACHABLE }).pipe(
      Effect.flatMap((target) => Effect.tryPromise({ try: () => fetchBuild(kind, target), catch: messageOf })),
      Effect.catch((message) =>
        Effect.andThen(
          Effect.logWarning("The update did not go through", message),
          Effect.sync(() => apply({ _tag: "Failed", message })),
        ),
      ),
    )

  const check = (manual: boolean) => {
    if (state.status._tag === "Ready") return
    // Read before `apply`, which turns an idle state into `Checking`. A second check only passes
    // on its `manual` and starts no second download.
    const wasBusy = state.status._tag === "Checking" || state.status._tag === "Downloading"
    apply({ _tag: "CheckStarted", manual })
    if (wasBusy) return
    if ("problem" in source) apply({ _tag: "Failed", message: source.problem })
    else runFork(follow(source.kind, source.feed, manual))
  }

  if ("feed" in source) {
    const checks = Effect.repeat(
      Effect.sync(() => check(false)),
      Schedule.spaced(CHECK_EVERY),
    )
    // Bound to the scope of `makeUpdater`: the automatic checks end when it closes.
    yield* Effect.forkScoped(Effect.delay(checks, FIRST_CHECK_AFTER))
  }

  return {
    state: () => state,
    setBetaUpdates: (enabled) => {
      // Starts no check; the next one reads it when it picks its feed.
      beta = enabled
    },
    check: () => check(true),
    restart: () => {
      if (state.status._tag === "Ready" && downloaded !== undefined) install(downloaded)
    },
    onChange: (listener) => {
      // A set holds a function once, so a listener added twice is told once and gone after one
      // removal.
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  } satisfies Updates
})
